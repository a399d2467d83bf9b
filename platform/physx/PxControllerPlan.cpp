#include "PxController.h"

#include "PxScene.h"

#include <optional>
#include <utility>

namespace physx
{

namespace
{

using Flag = PxControllerCollisionFlag;

constexpr PxVec3 cUp{ 0, 1, 0 };
constexpr int cMostSlides = 6;
constexpr float cLeastMove = 1e-5f;
constexpr float cLeastFall = 1e-4f;

/// It is pushed out of what it is deeper in than this.
constexpr float cSlack = 1e-3f;

/// How far behind an edge the ground is looked at.
constexpr float cProbe = 0.02f;

/// On its way down it passes a wall that it leans on, whose edges may seem to rise by so much.
constexpr float cGraze = 0.05f;

/// The cosine between two parts of one wall.
constexpr float cSameWall = 0.9f;

/// What is lower above the ground is a floor and no roof, as a share of the way from the feet to the centre.
constexpr float cLowestRoof = 0.25f;

/// Without a slope limit, walls are still no ground.
constexpr float cLeastSlopeLimit = 0.01f;

PxVec3 Flatten( const PxVec3& v )
{
    return { v.x, 0, v.z };
}

/// What is left of a way, from obstacle to obstacle.
struct Way
{
    /// Turns it beside an obstacle. Answers whether it now follows the crease between that and the one before.
    bool Deflect( const PxVec3& normal )
    {
        const PxVec3 last = std::exchange( lastNormal, normal );
        left -= normal * left.dot( normal );
        if ( left.dot( last ) >= 0 )
            return false;
        const PxVec3 crease = normal.cross( last ).getNormalized();
        left = crease * left.dot( crease );
        return true;
    }

    PxVec3 left, lastNormal;
};

/// What the caller's filter sees, but for triggers, the controller itself and what it carries.
struct Obstacles final : PxQueryFilterCallback
{
    PxQueryHitType::Enum preFilter( const PxFilterData& data, const PxShape* shape, const PxRigidActor* actor,
        PxHitFlags& flags ) override
    {
        const bool isCarried = self->getOwner() != 0 && actor->getOwner() == self->getOwner();
        if ( actor == self || isCarried || shape->isTrigger() ||
             ( areStatic && actor->getKind() != PxActorKind::eSTATIC ) ||
             ( caller && caller->preFilter( data, shape, actor, flags ) == PxQueryHitType::eNONE ) )
            return PxQueryHitType::eNONE;
        return type;
    }

    const PxRigidActor* self = nullptr;
    PxQueryFilterCallback* caller = nullptr;
    PxQueryHitType::Enum type = PxQueryHitType::eBLOCK; ///< of what it sees
    bool areStatic = false;                             ///< Only what never moves counts.
};

/// A move under way. A copy tries another way.
struct Walk
{
    const PxScene* scene;
    const PxControllerDesc* desc;
    PxQueryFilter filter;
    std::vector<PxControllerShapeHit>* hits;
    PxBounds3* looked;
    PxVec3 position;
    PxControllerCollisionFlags flags = 0;
    float groundHeight = -PxMaxExtent;
    PxVec3 wall;      ///< which way the first faces that it slid along
    PxVec3 otherWall; ///< and the last that faces elsewhere

    bool IsWalkable( const PxVec3& normal ) const
    {
        return normal.y >= std::max( desc->slopeLimit, cLeastSlopeLimit );
    }

    std::optional<PxQueryHit> Sweep( const PxVec3& direction, float distance, PxHitFlags more ) const
    {
        PxHitBuffer found;
        looked->include( desc->geometry.getBounds( desc->standAt( position ) )
                             .fattened( desc->contactOffset + cProbe * 4 )
                             .swept( direction * distance ) );
        scene->sweep( desc->geometry, desc->standAt( position ), direction, distance, found,
            PxHitFlag::eMTD | more, filter, desc->contactOffset );
        return found.hasBlock ? std::optional( found.block ) : std::nullopt;
    }

    /// Goes as much of the way as is free, and leaves the rest in it.
    std::optional<PxQueryHit> Advance( PxVec3& way )
    {
        const float length = way.magnitude();
        if ( length < cLeastMove )
            return {};
        const PxVec3 direction = way / length;
        const auto hit = Sweep( direction, length, PxHitFlag::eENTERING );
        const PxVec3 gone = hit ? direction * std::max( hit->distance, 0.f ) : way;
        position += gone;
        way -= gone;
        if ( hit && std::ranges::find( *hits, hit->shape, &PxQueryHit::shape ) == hits->end() )
            hits->push_back( { *hit, direction } );
        return hit;
    }

    /// How far it may rise until its head, brought along a way first, meets something.
    float FindHeadroom( const PxVec3& way, float height ) const
    {
        PxControllerDesc part = *desc;
        std::vector<PxControllerShapeHit> partHits;
        Walk head = *this;
        head.desc = &part;
        head.hits = &partHits;
        if ( const auto* capsule = desc->geometry.get<PxCapsuleGeometry>() )
        {
            part.geometry = PxSphereGeometry{ capsule->radius };
            head.position.y += capsule->halfHeight;
        }
        else
        {
            const PxVec3& half = desc->geometry.get<PxBoxGeometry>()->halfExtents;
            const float thin = std::min( half.y, cSlack );
            part.geometry = PxBoxGeometry{ { half.x, thin, half.z } };
            head.position.y += half.y - thin;
        }
        head.Slide( way );
        const float before = head.position.y;
        PxVec3 up = cUp * height;
        head.Advance( up );
        return head.position.y - before;
    }

    /// The first surface on a way, but for those of solids that it begins in.
    std::optional<PxQueryHit> Look(
        const PxVec3& from, const PxVec3& direction, float distance, bool areStatic = false ) const
    {
        Obstacles all = *static_cast<const Obstacles*>( filter.callback );
        all.type = PxQueryHitType::eTOUCH;
        all.areStatic = areStatic;
        for ( std::vector<PxQueryHit> room( 16 );; room.resize( room.size() * 4 ) )
        {
            PxHitBuffer found{ room };
            scene->raycast( from, direction, distance, found, 0, { filter.data, &all } );
            for ( const PxQueryHit& hit : found.getTouches() )
                if ( hit.distance > 0 )
                    return hit;
            if ( !found.hasDroppedTouches )
                return {};
        }
    }

    /// How much nearer a slope is to its side than to its middle.
    float FindTilt( const PxQueryHit& slope ) const
    {
        return ( desc->geometry.getBounds( {} ).getExtents().z + desc->contactOffset ) *
               Flatten( slope.normal ).magnitude() / std::abs( slope.normal.y );
    }

    /// Whether it is in anything that never moves.
    bool IsInStatic() const
    {
        Obstacles fixed = *static_cast<const Obstacles*>( filter.callback );
        fixed.areStatic = true;
        Walk walk = *this;
        walk.filter.callback = &fixed;
        const auto hit = walk.Sweep( {}, 0, 0 );
        return hit && hit->distance < -cSlack;
    }

    /// Where the feet are of one who was made anew. They hang down from what it was put on if there is no ground below
    /// them, and a lift may have risen meanwhile.
    PxVec3 FindFeet() const
    {
        const float foot = desc->getFootOffset();
        const PxVec3 feet = position - cUp * foot;
        // It may be just where the centre is.
        const auto floor = Look( position + cUp * cSlack, -cUp, foot + cSlack );
        if ( !floor || floor->actor->getKind() != PxActorKind::eSTATIC )
            return floor ? floor->position : feet;
        const auto ground = Look( feet + cUp * cProbe, -cUp, foot );
        if ( ground && ground->distance <= 2 * cProbe + FindTilt( *ground ) &&
             floor->position.y - ground->position.y >= foot * cLowestRoof )
            return feet; // and that is a roof
        const auto lift = Look( floor->position - cUp * cSlack, -cUp, floor->position.y - feet.y );
        return lift && lift->actor->getKind() != PxActorKind::eSTATIC ? lift->position : floor->position;
    }

    /// Below what hangs over its feet it goes on as one who is no taller than the room there, until it has all left.
    void Bow( PxControllerDesc& low, float& room )
    {
        const float foot = desc->getFootOffset();
        PxVec3 feet = position - cUp * foot;
        if ( room < 0 )
            feet = FindFeet();
        else if ( const auto floor = Look( feet + cUp * ( room / 2 ), -cUp, room / 2 - cProbe, true ) )
            feet = floor->position; // it never moves by itself, but was put higher
        if ( const auto roof = Look( feet + cUp * cProbe, cUp, 2 * foot - cProbe - cSlack, true ) )
        {
            const float height = roof->position.y - feet.y;
            room = std::max( height - std::min( FindTilt( *roof ), height / 2 ) - cSlack, cSlack );
        }
        else if ( room < 0 || !IsInStatic() )
        {
            room = 0;
            return;
        }
        low = desc->lowered( room );
        desc = &low;
        position.y = feet.y + room / 2;
    }

    /// Up from ground that is inside it. The shortest way out of one triangle may lead into the next, and so nowhere.
    bool RiseFromGround()
    {
        const float foot = desc->getFootOffset(), margin = std::max( desc->contactOffset, cProbe );
        const float height = foot + margin; // the ground may be just where its centre is
        const auto ground = Look( position + cUp * margin, -cUp, height );
        const float depth = ground ? height - ground->distance : 0;
        if ( depth <= margin || ground->normal.y <= cGraze )
            return false;
        // A wall or somebody else that it is in as well would hold its head down.
        const auto roof = Look( position, cUp, foot + depth, true );
        const float rise = std::max( roof ? roof->distance - foot : depth, FindHeadroom( {}, depth ) );
        position.y += rise;
        return rise > cSlack;
    }

    /// Out of what it was put into, or what has moved into it, but through nothing else.
    void Recover()
    {
        for ( int i = 0; i < cMostSlides; ++i )
        {
            const auto hit = Sweep( {}, 0, 0 );
            if ( !hit || hit->distance > -cSlack )
                break;
            if ( i == 0 && RiseFromGround() )
                continue;
            Slide( hit->normal * -hit->distance ); // what leans over it also presses it against the ground
        }
        // It has not gone there by itself.
        hits->clear();
        flags = 0;
        wall = otherWall = {};
    }

    /// Up to a ceiling, and along what leans over.
    void Rise( float height )
    {
        Way way{ cUp * height };
        for ( int i = 0; i < cMostSlides; ++i )
        {
            const auto hit = Advance( way.left );
            if ( !hit )
                return;
            way.Deflect( hit->normal );
            if ( way.left.y <= Flatten( way.left ).magnitude() ) // more aside than up
                break;
        }
        flags |= Flag::eCOLLISION_UP;
    }

    /// Up what is walkable, under what leans over unless that would hold down a jump, and along all else as if it were
    /// an upright wall.
    void Slide( const PxVec3& wanted, bool isJumping = false )
    {
        Way way{ wanted };
        for ( int i = 0; i < cMostSlides && way.left.dot( wanted ) > 0; ++i )
        {
            const auto hit = Advance( way.left );
            if ( !hit )
                return;
            PxVec3 normal = hit->normal;
            if ( !IsWalkable( normal ) )
            {
                flags |= Flag::eCOLLISION_SIDES;
                const PxVec3 upright = Flatten( normal ).getNormalized();
                if ( wall.isZero() )
                    wall = upright;
                else if ( upright.dot( wall ) < cSameWall )
                    otherWall = upright;
                if ( normal.y >= 0 || isJumping )
                {
                    normal = upright;
                    way.left = Flatten( way.left );
                }
            }
            way.Deflect( normal );
        }
    }

    /// The edge of a step bears it as well as the step's top, though the contact there is steep.
    bool Bears( const PxQueryHit& hit ) const
    {
        if ( IsWalkable( hit.normal ) )
            return true;
        PxHitBuffer top;
        const PxVec3 above = hit.position + ( cUp * 2 - Flatten( hit.normal ).getNormalized() ) * cProbe;
        scene->raycast( above, -cUp, 4 * cProbe, top, 0, filter );
        return hit.normal.y > cGraze && top.hasBlock && top.block.distance > 0 &&
               IsWalkable( top.block.normal );
    }

    /// Down to the ground. Answers whether it met what is too steep.
    bool Sink( const PxVec3& wanted, bool slides )
    {
        bool isSteep = false;
        Way way{ wanted };
        for ( int i = 0; i < cMostSlides; ++i )
        {
            const auto hit = Advance( way.left );
            if ( !hit )
                return i > 0;
            if ( Bears( *hit ) )
            {
                flags |= Flag::eCOLLISION_DOWN;
                groundHeight = hit->position.y;
                return isSteep;
            }
            isSteep |= hit->normal.y > cGraze;
            if ( isSteep && !slides )
                break;
            if ( way.Deflect( hit->normal ) && way.left.magnitude() < cLeastMove )
                break;
        }
        flags |= Flag::eCOLLISION_DOWN;
        return true;
    }

    /// Takes another way from where it began: over a step, to ground that is no higher than so. False, and nothing
    /// changes, if that leads no farther, or not up though it has to.
    bool Climb( const Walk& start, const PxVec3& way, float rise, float fall, float highest, bool hasToRise )
    {
        const auto hitsBefore = std::ssize( *hits );
        Walk over = start;
        over.Rise( rise );
        const PxVec3 aside = Flatten( over.position - start.position ); // from what leans over
        over.flags = 0;
        over.Slide( way );
        const float depth = over.position.y - start.position.y + fall;
        const bool isSteep = over.Sink( -aside - cUp * depth, false );

        const PxVec3 gone = over.position - start.position;
        const bool isThrown =
            Flatten( gone ).magnitude() > way.magnitude() + std::max( gone.y, 0.f ) + cSlack;
        const bool hasClimbed = !isSteep && !isThrown && over.groundHeight <= highest &&
                                ( !hasToRise || gone.y > cLeastMove ) &&
                                ( over.position - position ).dot( way.getNormalized() ) > cLeastMove;
        if ( hasClimbed )
            *this = over;
        else
            hits->erase( hits->begin() + hitsBefore, hits->end() );
        return hasClimbed;
    }

    bool Stands() const { return groundHeight > -PxMaxExtent; }

    /// Down to ground that is no deeper than a step. Without any it stays, and answers false.
    bool Settle()
    {
        const auto hitsBefore = std::ssize( *hits );
        Walk down = *this;
        down.Sink( cUp * -desc->stepOffset, false );
        if ( down.Stands() )
            *this = down;
        else
            hits->erase( hits->begin() + hitsBefore, hits->end() );
        return Stands();
    }
};

} // namespace

void PxController::plan( const PxVec3& displacement, const PxQueryFilter& filter )
{
    m_hits.clear();
    m_plan = { getPosition(), 0, m_ledge, m_room };
    if ( !std::isfinite( displacement.magnitude() ) )
        return;
    Obstacles obstacles;
    obstacles.self = m_actor;
    obstacles.caller = filter.callback;
    Walk walk{
        m_actor->getScene(), &m_desc, { filter.data, &obstacles }, &m_hits, &m_plan.bounds, getPosition() };
    const PxVec3 side = Flatten( displacement );
    // However short the frame, a fall has to find the ground.
    const float fall = displacement.y < 0 ? std::max( -displacement.y, cLeastFall ) : 0;
    PxControllerDesc low;
    if ( m_room != 0 )
        walk.Bow( low, m_plan.room );
    walk.Recover();
    walk.Rise( std::max( displacement.y, 0.f ) );
    const Walk start = walk;
    walk.Slide( side, displacement.y > 0 );

    // What is in the way may be a step.
    bool hasClimbed = false;
    if ( walk.flags & Flag::eCOLLISION_SIDES && displacement.y <= 0 && m_desc.stepOffset > 0 )
    {
        const float ground = start.position.y - walk.desc->getFootOffset() + std::max( m_ledge, 0.f ),
                    highest = m_desc.climbsEasily ? PxMaxExtent : ground + m_desc.stepOffset + cSlack;
        const auto climb = [&]( float rise )
        {
            // On level ground it would go to and fro in a corner.
            const auto climbAlong = [&]( const PxVec3& wall )
            { return walk.Climb( start, side - wall * side.dot( wall ), rise, fall, highest, true ); };
            if ( walk.Climb( start, side, rise, fall, highest, false ) )
                return true;
            // Lifted, it may lean over a wall beside the steps, and come down on that.
            return !walk.otherWall.isZero() && ( climbAlong( walk.wall ) || climbAlong( walk.otherWall ) );
        };
        hasClimbed = climb( m_desc.stepOffset );
        // The round end of a capsule leads it under a lintel. A box has to rise less, and only where that gives room.
        if ( !hasClimbed && m_desc.geometry.get<PxBoxGeometry>() )
        {
            const PxVec3 under = side + side.getNormalized() * m_desc.contactOffset;
            const float room = start.FindHeadroom( under, m_desc.stepOffset ) - cSlack;
            hasClimbed = room > 0 && room < m_desc.stepOffset - 2 * cSlack && climb( room );
        }
    }
    const bool keepsGround = m_ledge >= 0 && displacement.y <= 0 && m_desc.stepOffset > fall;
    if ( !hasClimbed && !( keepsGround && walk.Settle() ) )
        walk.Sink( cUp * -fall, m_desc.slidesDown );
    walk.position.y += getFootOffset() - walk.desc->getFootOffset();
    m_plan.position = walk.position;
    m_plan.flags = walk.flags;
    m_plan.ledge =
        walk.Stands() ? std::max( walk.groundHeight - ( walk.position.y - getFootOffset() ), 0.f ) : -1;
}

} // namespace physx
