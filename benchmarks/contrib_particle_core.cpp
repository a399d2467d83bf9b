// 60,000 particles in 120 systems, with a force and a colour, beside the same arithmetic over plain arrays.
// "ratio" is what to look at: how many times as long the systems take.

#include <ctime>
#include <deque>

#include <benchmark/benchmark.h>
#include <contrib/particle_core/Affectors.h>
#include <contrib/particle_core/Emitters.h>
#include <contrib/particle_core/ParticleSystem.h>

using namespace ParticleCore;

namespace
{

constexpr int cSystems = 120;
constexpr int cParticles = 500;
constexpr float cStep = 1.0f / 60;
constexpr float cLife = 1e5f;
constexpr Vector3 cForce{ 0, -9.8f, 0 };
constexpr Colour cYoung{ 1, 1, 1, 1 }, cOld{ 1, 0, 0, 0 };

struct PlainParticles
{
    void update()
    {
        for ( std::size_t index = 0; index < positions.size(); ++index )
        {
            directions[index] += cForce * cStep;
            colours[index] = cYoung + ( cOld - cYoung ) * ( 1 - timesToLive[index] / fullTimes[index] );
            positions[index] += directions[index] * cStep;
            timesToLive[index] -= cStep;
            expired += timesToLive[index] < 0;
        }
    }

    std::vector<Vector3> positions = std::vector<Vector3>( cSystems * cParticles ), directions = positions;
    std::vector<Colour> colours = std::vector<Colour>( positions.size() );
    std::vector<float> timesToLive = std::vector<float>( positions.size(), cLife ), fullTimes = timesToLive;
    int expired = 0;
};

void startSystem( ParticleSystem& system )
{
    ParticleTechnique& technique = system.addTechnique( Vorl::MakeUnique<ParticleTechnique>() );
    ParticleEmitter& emitter = technique.addEmitter( Vorl::MakeUnique<PointEmitter>() );
    emitter.forceEmission = true;
    emitter.emissionRate = cParticles;
    emitter.timeToLive = { cLife };
    technique.addAffector( Vorl::MakeUnique<ForceAffector>() ).force = cForce;
    technique.addAffector( Vorl::MakeUnique<ColourAffector>() ).colours = { { 0, cYoung }, { 1, cOld } };
    system.attachToSceneNode();
    system.start();
}

void Update( benchmark::State& state )
{
    std::deque<ParticleSystem> systems;
    for ( int index = 0; index < cSystems; ++index )
        startSystem( systems.emplace_back( std::to_string( index ) ) );
    PlainParticles plain;

    double ours = 0, theirs = 0;
    for ( auto _ : state )
    {
        const std::clock_t start = std::clock();
        for ( ParticleSystem& system : systems )
            system.update( cStep );
        const std::clock_t between = std::clock();
        plain.update();
        benchmark::DoNotOptimize( plain );
        ours += double( between - start );
        theirs += double( std::clock() - between );
    }
    state.counters["ratio"] = ours / theirs;
}

BENCHMARK( Update )->Iterations( 1000 );

} // namespace
