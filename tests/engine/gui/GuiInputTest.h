#pragma once

#include <engine/gui/GuiTest.h>

#include <platform/win32/Host.h>
#include <platform/win32/Keyboard.h>

#include <vorl/action/ActionStacks.h>
#include <vorl/gui/navigation/GuiButtonNode.h>
#include <vorl/gui/navigation/GuiNavMachine.h>
#include <vorl/input/InputCodes.h>
#include <vorl/input/InputContext.h>

using namespace Win32;

struct GuiDevices
{
    InputContext input;
    ActionStacks stacks;
};

/// Screens that are worked as a player would. Places are in pixels.
struct GuiInputTest
    : GuiDevices
    , GuiTest
{
    /// The first place of the mouse is no movement.
    GuiInputTest() { Move( 1279, 719 ); }

    void Tick( float seconds = 0.01f )
    {
        input.Update( seconds );
        stacks.Update( seconds );
        Frame( seconds );
    }

    void Hold( std::uint32_t key, bool down )
    {
        input.DispatchKey( { key >= MOUSE_RIGHT     ? INPUT_DEVICE_MOUSE
                               : key >= PAD_DPAD_UP ? INPUT_DEVICE_PAD
                                                    : INPUT_DEVICE_KEYBOARD },
            key, down );
        Tick();
    }

    void Press( std::uint32_t key, int times = 1 )
    {
        for ( int i = 0; i < 2 * times; ++i )
            Hold( key, i % 2 == 0 );
    }

    void Move( float x, float y )
    {
        input.Dispatch( MouseMoveEvent{ x / 1280, y / 720, 1, 1 } );
        Tick();
    }

    void Click( float x, float y )
    {
        Move( x, y );
        Press( clickKey );
    }

    void Wheel( float steps )
    {
        input.Dispatch( MouseWheelEvent{ steps } );
        Tick();
    }

    void Type( const char* text )
    {
        input.Dispatch( TextEvent{ text, text } );
        Tick();
    }

    /// A group with a child for each state that all widgets have, and further ones.
    static std::string Widget(
        const std::string& id, int x, int y, const std::string& more = "", int width = 100, int height = 40 )
    {
        return id + " { type group; offset_x " + std::to_string( x ) + "; offset_y " + std::to_string( y ) +
               ";" + Quad( "neutral", width, height ) + Quad( "neutral_selected", width, height ) + more +
               "}";
    }

    static std::string Quad( const std::string& id, int width = 100, int height = 40 )
    {
        return id + " { type quad; size_x " + std::to_string( width ) + "; size_y " +
               std::to_string( height ) + " }";
    }

    static std::string Graph( const std::string& nodes ) { return "navigation { nodes {" + nodes + "} }"; }

    GuiNavMachine& OpenGraph(
        const std::string& items, const std::string& nodes, const std::string& keys = "" )
    {
        screen = &Open( items, Graph( nodes ) + keys );
        Tick();
        return screen->GetNavMachine();
    }

    static std::string GetSelected( const GuiNavMachine& machine )
    {
        return machine.GetSelectedNode() ? std::string( machine.GetSelectedNode()->GetPath().View() ) : "";
    }

    /// Has the activations of buttons noted in `pressed`.
    void Watch( const GuiNavMachine& machine )
    {
        for ( const auto& node : machine.GetNodes() )
            if ( auto* button = dynamic_cast<GuiButtonNode*>( node.get() ) )
                button->GetActivationCallbacks().Add(
                    [this, button]
                    {
                        pressed += button->GetPath().View();
                        return false;
                    } );
    }

    std::uint32_t clickKey = MOUSE_LEFT; ///< or that of a pad
    GuiRootGroup* screen = nullptr;
    std::string pressed;
};
