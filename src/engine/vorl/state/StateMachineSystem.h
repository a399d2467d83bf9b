#pragma once

#include <vorl/data/Database.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/resource/LatestResources.h>
#include <vorl/resource/ResourceHolder.h>
#include <vorl/state/LuaStateMachine.h>
#include <vorl/world/System.h>

namespace Vorl
{

/// The text of a ".lua" file, known by its name.
struct LuaScript : SelfAware<LuaScript, Resource>
{
    using SelfAware::SelfAware;

    UtfString text;
};

using LuaScriptHolder = ResourceHolder<LuaScript>;

/// What an entity does: a script, or a machine made in C++.
struct StateMachineComponent
{
    IdString script;
    UtfString stateName; ///< of the script's machine, which enters it when the script runs anew
    SharedPtr<StateMachine> machine;
    std::uint64_t runId = 0; ///< tells the system that the script has run for this very component

    explicit StateMachineComponent( IdString scriptName = {} )
        : script( scriptName )
    {
    }

    StateMachineComponent( const StateMachineComponent& other );
    StateMachineComponent( StateMachineComponent&& ) = default;
    StateMachineComponent& operator=( StateMachineComponent&& ) = default;

    static void Describe( TypeBuilder<StateMachineComponent>& type );
};

/// Updates all machines, alone. A script runs once for each entity, in a table of its own that holds `entity`,
/// `database` and `machine`. A function in it that is named as an event gets those sent to the entity, as in
/// `function EnteredTriggerEvent( self, event )`; the event's getters are those of its record.
class StateMachineSystem final : public SelfAware<StateMachineSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Decisions; }

    void Update( float deltaTime ) override;

    /// How far the scripts' machines have come. Loaded ones run before the first frame, and so hear its events.
    void Save( SerializationArchive& archive ) override;
    void Load( SerializationArchive& archive ) override;

private:
    /// What all entities with a script share, until it is edited.
    struct Version
    {
        SharedPtr<LuaScript> script;
        LuaObject chunk; ///< as Lua has compiled it
        bool areNamesChecked = false;
    };

    struct Run
    {
        std::uint64_t id = 0;
        SharedPtr<LuaScript> script;
        SharedPtr<Database> database; ///< scripts can remove their own entity, and go on
        LuaStateMachine machine;
        LuaObject machineValue;
        LuaObject databaseValue;
        EntityEventNode node;
        Vector<std::pair<const Type*, ReflectedPtr>> events;
    };

    bool IsCurrent( Entity ent, const Run& run );
    void Start( Entity ent, const SharedPtr<LuaScript>& script );
    void Listen( Entity ent, Run& run );
    void UpdateInCode( StateMachine& machine, float seconds );
    const LuaObject& GetChunk( const SharedPtr<LuaScript>& script );

    SharedPtr<LuaHost> m_host = MakeShared<LuaHost>();
    LatestResources<LuaScript> m_scripts;
    UnorderedMap<StringHash, Version> m_versions;
    FlatMap<Entity, UniquePtr<Run>> m_runs;
    std::uint64_t m_lastRunId = 0;
    UnorderedMap<StringHash, FlatSet<StringHash>> m_toldErrors; ///< of states in C++
};

} // namespace Vorl
