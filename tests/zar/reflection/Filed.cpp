#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/reflection/TypeRegistry.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>

using namespace Vorl;

TEST( Filed, Smoke )
{
    ReportRecorder reports;
    TypeRegistry registry;
    GetTypeRegistrar().RunAll( registry );
    for ( const Type* type : registry.GetTypes() )
        printf( "%s %zu %zu %d\n", type->GetName(), type->GetSize(), type->GetFields().size(), type->IsLayoutOptimal( true ) );
    for ( auto& v : registry.FindTypeByName( "Interpolation" )->GetEnumInfo().m_values )
        printf( "%s %ld\n", v.name.c_str(), v.value );
}
