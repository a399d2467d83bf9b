#pragma once

#include <vorl/gui/GuiMedia.h>
#include <vorl/gui/definition/GuiMovieDef.h>
#include <vorl/gui/item/GuiItem.h>

namespace Vorl
{

/// Shows the material into which a film is played, and is as large as its picture.
class GuiMovie : public GuiItem
{
public:
    GuiMovie( const GuiMovieDef& def, GuiScene& scene );

    void Play();
    void Pause();

    bool Repeats() const { return m_clip && m_clip->Repeats(); }

    /// A film that cannot be played is.
    bool IsDone() const { return !m_clip || m_clip->IsDone(); }

private:
    void BuildShape( GuiShape& shape ) override;

    IdString m_material;
    UniquePtr<GuiClip> m_clip;
    bool m_hasPicture = false;
};

} // namespace Vorl
