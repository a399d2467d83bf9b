#pragma once

namespace Vorl
{

struct GuiMedia;

/// Has the interface take its pictures from materials, or else from picture files of their names; its films from the
/// video player; and its sounds from those that worlds play. A game calls it once, before it opens screens:
///
///     UseEngineMedia( GuiManager::Instance()->GetMedia() );
void UseEngineMedia( GuiMedia& media );

} // namespace Vorl
