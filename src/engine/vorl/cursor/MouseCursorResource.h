#pragma once

#include <vorl/resource/Resource.h>

namespace Vorl
{

/// A cursor from a ".cursor" file, which holds an image of any kind. Once it is loaded, the mouse knows it:
///
///     if ( ResourceManager::Instance()->Load<MouseCursorResource>( "cursors/sword.cursor" ) )
///         InputContext::Instance()->GetMouse().SetCursorFromFile( "cursors/sword.cursor" );
class MouseCursorResource final : public SelfAware<MouseCursorResource, Resource>
{
public:
    using SelfAware::SelfAware;

    static void Describe( auto& type ) { type.RestIsRunTime(); }
};

} // namespace Vorl
