#pragma once

#include <string>
#include <string_view>

#include <platform/com/Object.h>

namespace Com
{

/// Bytes behind one of the blob interfaces. A zero follows them, so that messages can be read as text.
template<class Interface = ID3DBlob, class... Older>
class Blob : public Object<Interface, Older...>
{
public:
    explicit Blob( std::string bytes )
        : m_bytes( std::move( bytes ) )
    {
    }

    void* GetBufferPointer() override { return m_bytes.data(); }

    SIZE_T GetBufferSize() override { return m_bytes.size(); }

private:
    std::string m_bytes;
};

/// The bytes of a blob of either kind; none for null.
template<class Interface>
std::string_view GetBytes( Interface* blob )
{
    return blob ? std::string_view(
                      static_cast<const char*>( blob->GetBufferPointer() ), blob->GetBufferSize() )
                : std::string_view();
}

} // namespace Com
