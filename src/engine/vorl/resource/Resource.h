#pragma once

#include <vorl/base/IdString.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

/// The base of everything that is loaded by name: meshes, materials, textures and so on.
class Resource : public SelfAwareType
{
public:
    explicit Resource( UtfStringView name )
        : m_name( name )
        , m_nameId( name )
    {
    }

    Resource( const Resource& ) = delete;
    Resource& operator=( const Resource& ) = delete;

    const UtfString& GetName() const { return m_name; }

    IdString GetNameId() const { return m_nameId; }

private:
    UtfString m_name;
    IdString m_nameId;
};

} // namespace Vorl
