#include <vorl/base/Color.h>
#include <vorl/base/LogicTimer.h>
#include <vorl/base/Timer.h>
#include <vorl/data/Database.h>
#include <vorl/io/NativeFilePath.h>
#include <vorl/reflection/NetPacketHeader.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/reflection/TypeInstanceHolder.h>
#include <vorl/reflection/VertexElement.h>

namespace Vorl
{

static void Describe( TypeBuilder<Color>& type )
{
    type.Field( "r", &Color::r );
    type.Field( "g", &Color::g );
    type.Field( "b", &Color::b );
    type.Field( "a", &Color::a );
}

static void Describe( TypeBuilder<Timer>& type )
{
    type.Field( "timePassed", &Timer::timePassed );
    type.Field( "timeLimit", &Timer::timeLimit );
}

static void Describe( TypeBuilder<LogicTimer>& type )
{
    type.Field( "start", &LogicTimer::start );
    type.Field( "limit", &LogicTimer::limit );
}

static void Describe( TypeBuilder<LogicTimeDelta>& type )
{
    type.Field( "logic_dt", &LogicTimeDelta::logicDt );
    type.Field( "logic_time", &LogicTimeDelta::logicTime );
}

static void Describe( TypeBuilder<TypeInstanceHolder>& type )
{
    type.CompareWhole();
}

static void Describe( TypeBuilder<TypeHash>& type )
{
    type.Value( "INVALID", TypeHash() );
}

static void Describe( TypeBuilder<Database>& ) {}

static void Describe( TypeBuilder<VertexElementSemantic>& type )
{
    type.ValuesUpTo<VertexElementSemantic::VES_TANGENT>();
}

static void Describe( TypeBuilder<VertexElementType>& type )
{
    type.ValuesUpTo<VertexElementType::VET_BYTE4N>();
}

static const bool s_filed = FileTypes<Color, Timer, LogicTimer, LogicTimeDelta, NativeFilePath,
    NetPacketHeader, TypeHash, TypeInstanceHolder, Database, VertexElementSemantic, VertexElementType>();

} // namespace Vorl
