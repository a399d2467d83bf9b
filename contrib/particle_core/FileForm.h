#pragma once

#include <contrib/particle_core/FastForward.h>
#include <contrib/particle_core/Keywords.h>
#include <contrib/particle_core/ParticleData.h>
#include <contrib/particle_core/Range.h>

#include <vorl/reflection/Attribute.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/SerializationArchive.h>

/// For the descriptions of techniques and components. A key is a keyword, and several numbers are one text:
///
///     addAttribute( type, "force_vector", &ForceAffector::force ); // force_vector "0 -9.8 0"
namespace ParticleCore
{

/// With blanks between them. A text of other things, or of too few or too many, fails the archive.
bool serializeNumbers( Vorl::SerializationArchive& archive, Vector<float>& numbers, const char* name );
bool serializeNumbers( Vorl::SerializationArchive& archive, Range& range, const char* name );
bool serializeNumbers( Vorl::SerializationArchive& archive, FastForward& past, const char* name );
bool serializeNumbers( Vorl::SerializationArchive& archive, Vector3& vector, const char* name );
bool serializeNumbers( Vorl::SerializationArchive& archive, Colour& colour, const char* name );

/// Leaves out what a file has left empty.
template<class T>
bool serializeComponents( Vorl::SerializationArchive& archive, ComponentList<T>& list, const char* name )
{
    archive.Serialize<Vector<UniquePtr<T>>>( name, list );
    list.erase( std::remove( list.begin(), list.end(), nullptr ), list.end() );
    return true;
}

template<class Value>
Vorl::FieldBuilder<Value> chooseForm( Vorl::FieldBuilder<Value> field )
{
    using Numbers = bool ( * )( Vorl::SerializationArchive&, Value&, const char* );
    if constexpr ( requires { Numbers( &serializeNumbers ); } )
        field.template Serializer<Numbers( &serializeNumbers )>();
    return field;
}

/// The member may be one of a member.
template<class T>
auto addAttribute( Vorl::TypeBuilder<T>& type, Key key, auto... members )
{
    return chooseForm( type.Field( key.name, members... ) );
}

/// Tells people what its name does not say.
template<class T>
void addAttribute( Vorl::TypeBuilder<T>& type, Key key, const char* meaning, auto... members )
{
    addAttribute( type, key, members... ).template Attribute<Vorl::DescriptionAttribute>( meaning );
}

template<class T, class Owner, class Component>
void addAttribute( Vorl::TypeBuilder<T>& type, Key key, ComponentList<Component> Owner::*list )
{
    type.template FieldAs<Vector<UniquePtr<Component>>>( key.name, list )
        .template Serializer<&serializeComponents<Component>>();
}

} // namespace ParticleCore
