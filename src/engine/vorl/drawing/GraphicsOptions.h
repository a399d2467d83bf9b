#pragma once

#include <string_view>
#include <utility>

/// What a menu of graphics settings offers: values, and the labels that stand for them in the same order. Labels that
/// begin with "gui/" are keys of translations.
namespace Vorl::GraphicsOptions
{

using Text = std::string_view;

inline constexpr Text cAmbientOcclusion[] = { "none", "hbao" };
inline constexpr Text cAntialiasing[] = { "none", "fxaa", "txaa" };
inline constexpr Text cAntialiasingLabels[] = {
    "gui/menu/settings/off", "gui/menu/settings/fxaa", "gui/menu/settings/txaa" };
inline constexpr Text cSharpening[] = { "none", "cas" };
inline constexpr Text cQualities[] = { "low", "medium", "high", "ultra" };
inline constexpr Text cQualityLabels[] = { "gui/menu/settings/low", "gui/menu/settings/medium",
    "gui/menu/settings/high", "gui/menu/settings/ultra" };
inline constexpr Text cLowerQualities[] = { "low", "medium", "high" };
inline constexpr Text cLowerQualityLabels[] = {
    "gui/menu/settings/low", "gui/menu/settings/medium", "gui/menu/settings/high" };
inline constexpr Text cUpperQualityLabels[] = {
    "gui/menu/settings/medium", "gui/menu/settings/high", "gui/menu/settings/ultra" };
inline constexpr Text cUpscaling[] = { "none", "performance", "balanced", "quality", "ultra_quality" };
inline constexpr Text cUpscalingLabels[] = { "gui/menu/settings/off", "gui/menu/settings/performance",
    "gui/menu/settings/balanced", "gui/menu/settings/quality", "gui/menu/settings/ultra_quality" };
inline constexpr Text cWindowModeLabels[] = {
    "gui/menu/settings/windowed", "gui/menu/settings/fullscreen", "gui/menu/settings/borderless_window" };
inline constexpr Text cOffOnLabels[] = { "gui/menu/settings/off", "gui/menu/settings/on" };
inline constexpr Text cOnOff[] = { "1", "0" };
inline constexpr Text cOnOffLabels[] = { "gui/menu/settings/on", "gui/menu/settings/off" };
inline constexpr Text cSoftShadows[] = { "none", "pcss" };
inline constexpr Text cAnisotropy[] = { "2", "4", "8", "16" };
inline constexpr Text cAnisotropyLabels[] = { "x2", "x4", "x8", "x16" };
inline constexpr Text cDetailLevels[] = { "2", "1", "0" };
inline constexpr Text cResolutionScaleLabels[] = { "50%", "75%", "100%", "125%", "150%", "175%", "200%" };
inline constexpr Text cShadingRates[] = { "none", "vrs" };

struct Quality
{
    Text name;
    float level;
    float bias;
    int size;
};

inline constexpr Quality cQualityValues[] = {
    { "low", 1, 0, 1024 }, { "medium", 2, 0, 1536 }, { "high", 3, 0, 2048 }, { "ultra", 4, 0, 4096 } };

inline constexpr std::pair<Text, int> cAnisotropyValues[] = {
    { "2", 2 }, { "4", 4 }, { "8", 8 }, { "16", 16 } };

} // namespace Vorl::GraphicsOptions
