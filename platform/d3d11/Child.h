#pragma once

#include <platform/d3d11/Driver.h>

namespace D3D11
{

/// What a list can keep alive after its owners have released it.
class Holdable
{
public:
    struct LetGo
    {
        void operator()( Holdable* object ) const { object->DropHold(); }
    };

    using Hold = std::unique_ptr<Holdable, LetGo>;

    virtual Hold TakeHold() = 0;

protected:
    ~Holdable() = default;

private:
    virtual void DropHold() = 0;
};

/// What a device makes. It counts its owners apart from the lists that hold it; all owners together are one
/// reference of the object.
template<class... Interfaces>
class Child
    : public Dxgi::Object<Interfaces...>
    , public Holdable
{
public:
    ULONG AddRef() override { return ++m_owners; }

    ULONG Release() override
    {
        const ULONG left = --m_owners;
        if ( left == 0 )
            Counted::Release();
        return left;
    }

    HRESULT SetPrivateData( REFGUID, UINT, const void* ) override { return S_OK; }

    Hold TakeHold() final
    {
        if ( m_owners == 0 )
            driver->Reject( "Something was bound after its owner had released it" );
        Counted::AddRef();
        return Hold( this );
    }

    const std::shared_ptr<Driver> driver;

protected:
    explicit Child( std::shared_ptr<Driver> driver )
        : driver( std::move( driver ) )
    {
    }

private:
    using Counted = Dxgi::Object<Interfaces...>;

    void DropHold() final { Counted::Release(); }

    std::atomic<ULONG> m_owners = 1;
};

/// A shader, an input layout or a state.
template<class Interface>
class Part final : public Child<Interface>
{
public:
    Part( std::shared_ptr<Driver> driver, PipelinePart part )
        : Child<Interface>( std::move( driver ) )
        , part( std::move( part ) )
    {
    }

    ~Part() override { this->driver->ForgetPipelinesWith( part ); }

    const PipelinePart part;
};

struct Query final : Child<ID3D11Query>
{
    explicit Query( std::shared_ptr<Driver> driver )
        : Child( std::move( driver ) )
    {
    }

    std::uint64_t mark = 0;
};

/// A view, which keeps its resource; or a sampler.
template<class Interface>
class View final : public Child<Interface>
{
public:
    View( std::shared_ptr<Driver> driver, const Gpu::Descriptor& descriptor, ID3D11Resource* resource )
        : Child<Interface>( std::move( driver ) )
        , descriptor( descriptor )
        , resource( resource )
    {
    }

    const Gpu::Descriptor descriptor;
    const ComPtr<ID3D11Resource> resource;
};

} // namespace D3D11
