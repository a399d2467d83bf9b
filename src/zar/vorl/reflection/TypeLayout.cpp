#include <algorithm>

#include <vorl/memory/RoundUp.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/Type.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

struct Extent
{
    std::size_t size;
    std::size_t alignment;
};

Extent GetExtent( const Field& field )
{
    switch ( field.GetPointerKind() )
    {
    case PT_VALUE:
        return { field.GetType()->GetSize(), field.GetType()->GetAlignment() };
    case PT_RAW:
        return { sizeof( void* ), alignof( void* ) };
    default:
        return { 2 * sizeof( void* ), alignof( void* ) };
    }
}

/// Checks a type and, if wanted, those of its fields; each once, since types may refer to each other.
class LayoutCheck
{
public:
    explicit LayoutCheck( bool recursive )
        : m_recursive( recursive )
    {
    }

    bool Passes( const Type& type )
    {
        if ( type.GetCustomSerializer() || type.GetAccessor() || !type.IsStruct() ||
             type.GetFlags() & ( TF_NO_LAYOUT_CHECK | TF_REST_IS_RUN_TIME ) ||
             std::ranges::count( m_seen, &type ) )
            return true;
        m_seen.push_back( &type );

        const Type* base = type.GetBaseType();
        if ( base && !Passes( *base ) )
            return false;

        Vector<const Field*> fields;
        for ( const auto& [key, field] : type.GetFields() )
            fields.push_back( &field );
        std::ranges::stable_sort( fields, {}, &Field::GetOffset );

        std::size_t previousAlignment = 0;
        for ( const Field* field : fields )
        {
            if ( m_recursive && !Passes( *field->GetType() ) )
                return false;
            const std::size_t alignment = GetExtent( *field ).alignment;
            if ( previousAlignment && previousAlignment < alignment && IsLoggingEnabled() )
                LogWithLocation( Message( "Reorder field ", type.GetName(), "::", field->GetName(),
                    " to achive optimal structure size." ) );
            previousAlignment = alignment;
        }

        const std::size_t own = SumOfFields( type, base );
        if ( own == 0 && type.GetSize() == 1 )
            return true;
        const std::size_t baseSize = base ? base->GetSize() : 0;
        if ( RoundUp( own, type.GetAlignment() ) + baseSize == type.GetSize() )
            return true;
        // The compiler may put members into the padding at the end of a base.
        return RoundUp( SumOfFields( type, nullptr ), type.GetAlignment() ) == type.GetSize();
    }

private:
    /// The sizes of the fields that a type has beyond a base, and of the table pointer if it is the first.
    static std::size_t SumOfFields( const Type& type, const Type* base )
    {
        std::size_t sum = 0;
        if ( type.GetOperations().polymorphic && !( base && base->GetOperations().polymorphic ) )
            sum += sizeof( void* );
        for ( const Type* level = &type; level != base; level = level->GetBaseType() )
            for ( const auto& [key, field] : level->GetFields() )
                sum += GetExtent( field ).size;
        return sum;
    }

    bool m_recursive;
    Vector<const Type*> m_seen;
};

} // namespace

bool Type::IsLayoutOptimal( bool recursive ) const
{
    return LayoutCheck( recursive ).Passes( *this );
}

} // namespace Vorl
