#pragma once

#include <vorl/data/PTree.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// A saved world, as text or as bytes.
struct SavedGame
{
    bool Save( World& world )
    {
        TextSerializer text( tree, SerializationArchive::Mode::Writing );
        BinarySerializer binary( stream, SerializationArchive::Mode::Writing );
        return isText ? world.Save( text ) : world.Save( binary );
    }

    bool Load( World& world )
    {
        stream.Seek( 0, SeekOrigin::Start );
        TextSerializer text( tree );
        BinarySerializer binary( stream, SerializationArchive::Mode::Reading );
        return isText ? world.Load( text ) : world.Load( binary );
    }

    bool isText;
    PTree tree;
    MemoryStream stream;
};

} // namespace Vorl
