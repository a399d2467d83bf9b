#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include <vorl/base/UtfString.h>

// What no type can say of itself: the form of the files, and what is read by hand.

namespace DataPage
{

inline constexpr char cForm[] = R"(# The words of game data

What the files of a game may say: each type with its keys, what they take, and what counts where a file leaves them out. The types themselves tell it, so write nothing here: `build/release/tools/src/data_page/data_page docs/data.md` makes the page anew. [`samples/game/data`](../samples/game/data) shows most of it at work.

## The form

Nearly all files are made of blocks:

```
EntityBlueprint            // the type that the file holds; a comment ends with its line
{
    components             // a key, here with a block
    {
        IdComponent        // in a list, each entry is named by its type
        {
            name "lamp 1"  // a key and its value; without blanks it needs no quotes
        }
    }
}
```

- Each key, value and brace as above, on lines of their own. They may share a line where all values have quotes, also empty ones, as in `position { x "1" y "0.5" }`. Keys come in any order, and all may be left out.
- A value runs to the end of its line, or from quote to quote. A quote inside cannot be written.
- Switches are `0` and `1`. Numbers have a point, as in `0.5`.
- Lengths are metres and times seconds, where nothing else is said. X is forward, Y up and Z to the right.
- Where a key takes *a kind of* something, its block holds one entry named by the kind.
- Where a list leads from keys to values, each entry is a `Pair_...` with a `key` and a `value`.
- Several names in one value stand with `|` between them, as in `home|rival`.
- What a file says wrongly is told in the log, with the file, the key and the word.

## Where to look

| for | file |
|---|---|
| entities: what is there, how it looks, moves, sounds and reacts | [`.blueprint`](#blueprints) |
| how surfaces look | [`.material`, `.program`](#materials) |
| flames, smoke, sparks | [`.particle`](#particle-effects) |
| which animation plays when | [`.animation_graph`](#animation-graphs), and the moments in them: [`.rig`](#rigs) |
| what an entity decides | [`.lua`](#scripts) |
| sounds and music | [`.sound`](#sounds), [`.sound_group`](#groups-of-sounds), [`.playlist`](#playlists) |
| what keys and pads mean | [`.action_map`](#action-maps) |
| menus and labels | [`.gui`](#screens), [`.textstyle`](#text-styles) |
| teams, types, groups of bodies | [tables](#tables) |

)";

inline constexpr char cBlueprints[] = R"(## Blueprints

A `.blueprint` file is an `EntityBlueprint`: what an entity is made of. Others name it by its file, without folder and ending. One named `error` stands in for those that are missing.

| key | takes |
|---|---|
| `base_blueprint` | name of a `.blueprint` file whose components and children it has too. A component that both have is taken whole from here |
| `components` | list of components, at most one of each type (below) |
| `children` | list of `EntityTemplate`, which have the same keys. They move with their parent |
| `removed_components` | those of its base that it does not have, each as `TypeHash LightDesc` |

To find a component:

)";

/// By the folder of the module, in the order of the page.
inline constexpr std::pair<const char*, const char*> cComponentGroups[] = {
    { "engine/vorl/world", "Place and bones" }, { "engine/vorl/scene", "What is seen" },
    { "engine/vorl/movement", "What moves or changes by itself" },
    { "engine/vorl/trigger", "What notices others" }, { "engine/vorl/state", "What decides" },
    { "engine/vorl/component", "Names, teams, values and more" }, { "engine/vorl/physics", "Bodies" },
    { "engine/vorl/animation", "Animation" }, { "engine/vorl/sound", "Sound" },
    { "engine/vorl/particle", "Particles" }, { "engine/vorl/effect", "Effects" },
    { "engine/vorl/decal", "Decals" }, { "engine/vorl/label", "Labels" },
    { "engine/vorl/action", "Steering" }, { "samples/game/code", "Those of the sample game" },
    { "", "Kept for games, to no effect without their own code" } };

inline constexpr Vorl::UtfStringView cOnlyData[] = { "ActivableComponent", "AirNavigationComponent",
    "BlueprintDesc", "CameraFeedbackShakeComponent", "CameraShakeComponent",
    "FollowCameraControllerComponent", "FreeLookCameraControllerComponent", "GroundNavigationComponent",
    "NavMeshMovementComponent", "NodeCullerComponent", "PlayerReferenceComponent", "RandomBlueprintDesc",
    "ShockWaveComponent", "SpawnPointComponent", "StaticNavigationComponent", "TeamInheritanceComponent",
    "TimeWarpComponent", "VibrateComponent" };

/// One that is no component, and one whose description says less than it.
inline constexpr const char* cFurtherComponents[] = { "AttachmentDesc", "LifeTimeComponent" };

/// Components that systems make and keep. Blueprints could hold them, but to no use.
inline constexpr Vorl::UtfStringView cRunTimeComponents[] = { "BlueprintComponent",
    "CustomRenderableComponent", "DecalLinkComponent", "DissolveComponent", "DynamicGeometryComponent",
    "EffectComponent", "EffectReferenceComponent", "GridSpatialComponent", "IsActiveComponent",
    "IsAudibleComponent", "IsVisibleComponent", "NodeCullerComponentUpdater", "PhysicsDynamicComponent",
    "PhysicsKinematicComponent", "PhysicsStaticComponent", "PlayerCameraInfo", "PlayerCollectionReference",
    "PlayerInfo", "PlayerPawnInfo", "RandomBlueprintComponent" };

struct FileText
{
    const char* title;
    const char* text;
    const char* type;
};

inline constexpr FileText cFiles[] = {
    { "Particle effects", "A `.particle` file is a `Particle`.\n", "Particle" },
    { "Animation graphs", "An `.animation_graph` file is an `AnimationGraph`.\n", "AnimationGraph" },
    { "Sounds", "A `.sound` file is a `SoundDefResource`.\n", "SoundDef" },
    { "Groups of sounds", "A `.sound_group` file is a `SoundGroupResource`.\n", "SoundGroupDef" },
    { "Playlists",
        "A `.playlist` file is a `MusicPlaylist`. The game plays it with "
        "`GetSoundLibrary()->GetMusicPlayer()->SelectPlaylist( \"calm\", 2 )`.\n",
        "PlaylistDef" },
    { "Action maps",
        "An `.action_map` file is an `ActionMapResource`. A key of the keyboard is the number of its capital "
        "letter or "
        "digit in ASCII, Space 32, Enter 13, Escape 27, the arrows 37 to 40 from the left clockwise, F1 to "
        "F12 112 to "
        "123. On a pad, up, down, right and left are 256 to 259, A, B, X and Y 260, 261, 263 and 264, Start "
        "266, Back "
        "267, the shoulders 279 and 280, the triggers 281 (right) and 282. The mouse has 512 (right), 513 "
        "(left), 514 "
        "(middle) and 519 (a double click).\n",
        "ActionMap" } };

/// What stands behind a type: a part of a file below `samples/` that tests load, see Quote.
struct Example
{
    const char* type;
    const char* file;
    std::vector<std::string_view> words;
};

inline const Example cExamples[] = {
    { "EffectDesc", "game/data/blueprints/torch.blueprint", { "EffectDesc" } },
    { "Particle", "game/data/effects/flame.particle", {} },
    { "SoundDef", "game/data/sounds/fire.sound", {} },
    { "ActionMap", "game/data/player/walking.action_map",
        { "key_to_action_map", "Pair_int_Vector_KeyActionInfo" } },
    { "GuiTooltip", "gui/widgets.gui", { "layout", "tooltip" } },
    { "GuiTooltip", "gui/widgets.gui", { "layout", "hint" } },
    { "GuiButtonDef", "gui/widgets.gui", { "layout", "music" } },
    { "GuiButtonDef", "gui/widgets.gui", { "nodes", "music" } },
    { "GuiSliderNodeDef", "gui/widgets.gui", { "layout", "volume" } },
    { "GuiSliderNodeDef", "gui/widgets.gui", { "nodes", "volume" } },
    { "GuiKnobDef", "gui/widgets.gui", { "layout", "balance" } },
    { "GuiKnobDef", "gui/widgets.gui", { "nodes", "balance" } },
    { "GuiTextEditNodeDef", "gui/widgets.gui", { "layout", "name" } },
    { "GuiTextEditNodeDef", "gui/widgets.gui", { "nodes", "name" } },
    { "GuiScrollListDef", "gui/widgets.gui", { "layout", "songs" } },
    { "GuiScrollListDef", "gui/widgets.gui", { "nodes", "songs" } },
    { "GuiTabDef", "gui/widgets.gui", { "layout", "pages" } },
    { "GuiTabDef", "gui/widgets.gui", { "nodes", "pages" } },
};

inline constexpr char cScreens[] = R"(## Screens

A `.gui` file holds one `GUI`, with an `id`, a `width`, a `height` and these blocks. A screen that is open stays as it is until the game opens it anew.

- `layout`: the items, each under a name of its own and with a `type` (below). A `group` holds further ones.
- `navigation`: what can be chosen, with `default_id`, the path of the first, and `nodes`. Each node is the path of an item, beside it its kind (`button`, `scroll_list`, `slider`, `tab`, `tab_header`, `text_edit`, `textbox_edit`, `knob` or `exit`), and in its block the paths that `up`, `down`, `left` and `right` lead to, and `scripts` for its events. With `default_effects 0` it goes without the scripts that the game gives to all.
- `shortcuts`: inputs, each with the path of the button that it presses, as in `Cancel "buttons.back"`.

Items can have these blocks too:

- `bindings`: keys that follow a value of the screen's model, as in `content { model_field "gold" }`. A `converter` in it, a kind of [`GuiModelConverter`](#guimodelconverter), changes what is shown.
- `scripts`: what happens at an event, a line for each step: `gui_play_anim "PATH GROUP PLAYS forward|reverse normal|random SPEED"`, `gui_play_stop "PATH GROUP"`, `play_movie "PATH"`, `set_visible "PATH 0|1"`, `sound_play "SOUND"`, `wait "SECONDS"`. A `PATH` leads from the item with the script: `this` is that itself, `text` is in it, `..@text` beside it.
- `AnimationGroups`: by their names, which items move together, as in `fade_in { this "" }`; `animations`: for each of these items and groups the keyframes by their numbers (below), as in `this@fade_in { 0 { alpha "-1" mask "a" } 15 { alpha "0" mask "a" } }`, 30 a second.
- `tooltip` (below).

What the names of their keys do not say:

- The point `alignment` of an item lies at the point `anchor` of its parent, moved by the offset. Sizes and offsets are those of a screen with the `width` and `height` of the file.
- A `GUI` with `size_mode 3` is as large as the window, and what it holds keeps to the edges: for a display during the game. `full_screen 1` scales that with the window, too.
- `content` is a key of a [`localizations.csv`](#tables), or with `translate 0` the text itself. The text may hold `<$steps>` for a value of the model, `<br>`, and `<color=255,0,0>` to `</color>`. Such words count in a value too if `content` is bound to it, but not where `<$steps>` brings it in.
- A button is a group. Of its children `neutral`, `neutral_selected`, `active`, `active_selected`, `disabled` and `disabled_selected` it shows the one that fits, which also takes the pointer. So do sliders, lists and tabs with `neutral`, `neutral_selected` and the disabled ones.
- Sliders, lists and tabs are stepped with the buttons `scroll_button_1` and `scroll_button_2`, if they have them among their children. These are nodes beside them, as in `volume.scroll_button_1 "button"`.
- The examples below are items of `layout`, and behind each its node. They stand in [`widgets.gui`](../samples/gui/widgets.gui).

)";

inline constexpr std::pair<const char*, const char*> cScreenParts[] = {
    { "GuiAnimationFrame", "### Keyframes\n\n" }, { "GuiTooltip", "### Tooltips\n\n" },
    { "GuiSliderNodeDef", "### Node `slider`\n\n" }, { "GuiKnobDef", "### Node `knob`\n\n" },
    { "GuiScrollListDef", "### Node `scroll_list`\n\n" },
    { "GuiTextEditNodeDef", "### Nodes `text_edit` and `textbox_edit`\n\n" },
    { "GuiTabDef", "### Node `tab`\n\n" }, { "GuiTabHeaderDef", "### Node `tab_header`\n\n" },
    { "GuiButtonDef", "### Node `button`\n\n" } };

inline constexpr char cTextStyles[] = R"(## Text styles

A `.textstyle` file has its keys at once, without a block around them.

)";

inline constexpr char cScripts[] = R"(## Rigs

A `.rig` file stands beside the `.skeleton` file of its name. In `markers`, each animation has a block of tracks, and each track lists names with the second at which they are reached: `markers { nod { feet { step "0.5" } } }`. `mirror_axis` is `x`, `y` or `z`, and `mirror_pairs` lists bones of the left side with those of the right.

## Scripts

A `.lua` file runs once for each entity whose [`StateMachineComponent`](#statemachinecomponent) names it. It runs anew when it is edited and when a saved game is loaded, and its machine enters its state once more: what is to outlast that belongs into `database`. It has a table of its own with these:

- `entity`: its number.
- `database`: the entity's values. `SetInt( key, value )`, `GetInt( key )`, `GetIntOrDefault( key, default )` and `HasInt( key )`, the same with `Float` and `String`, and `RemoveKey( key )`. Labels show them, and animation graphs follow them.
- `machine`: its states. `AddState( name, { enter = "F", execute = "G", exit = "H", interval = 0.5 } )` names functions of the script, each of which may be left out and none of which is `local`; `ChangeState( name )` and `GetCurrentState()`. The functions get `( self, state, seconds )`, the last one only for `execute`.
- `print( ... )` writes into the log.
- `math`, `string`, `table` and `bit` of Lua, but no `os`, `io` or `require`. `math.random` gives the same numbers in each run: there is no clock to seed it with.

A function of these names, unless it is `local`, is called when the event is sent to the entity. The script first runs in the update after the entity was made, and misses what was sent before that:

| function | when | getters of `event` |
|---|---|---|
| `EnteredTriggerEvent( self, event )` | somebody has come into its trigger | `GetOtherEntity`, `Gettag` |
| `LeftTriggerEvent( self, event )` | and has left again | the same |
| `MoveEndEvent( self, event )` | it has come to the end of its path | |
| `AnimationMarkerReached( self, event )` | a marker of its `.rig` file was passed | `GetStateName`, `GetTrackName`, `GetMarkerName` |
| `AnimationStateChangedEvent( self, event )` | its graph shows something else | `GetOldStateName`, `GetNewStateName` |

)";

inline constexpr char cTables[] = R"(## Tables

Names that other files use. They are read once, when first needed.

| file | what it lists |
|---|---|
| `scripts/teams.kvp` | `teams`: each team, beside it the one that it is part of, if any. `relations`: by name, who stands in it to whom, as in `hostility { home "rival" }`. That goes one way: for the other, add `rival home` |
| `scripts/types.kvp` | `types`: what entities can be |
| `scripts/collision_matrix.kvp` | the groups of bodies, each with those that it meets, as in `unit "world\|debris"`; `""` is all. `world` and `world_blocker` are always there |
| `scripts/physics_materials.kvp` | materials of bodies, each a block with `friction` and `restitution`; `default` is that of all others |
| `scripts/decals/decal_limits.kvp` | groups of decals, each with its rank and a block of blueprints. A new one replaces those of its rank and below |
| `localizations.csv`, in any folders | the texts of screens: a line for each key, a column for each language |

)";

inline constexpr char cValues[] = R"(## Values

What many keys take.

)";

} // namespace DataPage
