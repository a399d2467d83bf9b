#pragma once

#include <functional>

#include <vorl/base/IdString.h>
#include <vorl/base/Variant.h>
#include <vorl/math/Vector2.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

class GuiMovieDef;

/// What a material shows.
struct GuiPicture
{
    Math::Vector2 size; ///< of one frame
    int frameCount = 1;
};

/// A film that an item shows.
class GuiClip
{
public:
    virtual ~GuiClip() = default;

    virtual void Play() = 0;
    virtual void Pause() = 0;

    /// Whether it begins again at its end.
    virtual bool Repeats() const = 0;

    /// Whether it has nothing more to show.
    virtual bool IsDone() const = 0;
};

inline constexpr const char* cGuiPictureExtensions[] = { "png", "jpg", "jpeg", "tga", "bmp", "dds" };

/// The size of the picture file that is named like a material, but for its extension. One that is broken is reported.
Optional<GuiPicture> FindPictureFile( IdString material );

/// How the interface gets at pictures, films and sounds without knowing their modules. The program sets them in
/// GuiManager::GetMedia before it opens screens; an empty function finds nothing.
struct GuiMedia
{
    Optional<GuiPicture> FindPicture( IdString material ) const
    {
        return findPicture && !material.IsEmpty() ? findPicture( material ) : std::nullopt;
    }

    std::function<Optional<GuiPicture>( IdString material )> findPicture = &FindPictureFile;

    /// For the material and with the settings of a definition; null for a film that cannot be played.
    std::function<UniquePtr<GuiClip>( const GuiMovieDef& def )> openClip;

    /// By the name of a sound's definition or group.
    std::function<void( UtfStringView name )> playSound;
};

} // namespace Vorl
