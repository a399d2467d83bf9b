#pragma once

#include <mutex>

#include <vorl/base/ListenerList.h>

namespace Vorl
{

class GuiTextEditNode;

/// Says which text field gets what the user types. There is at most one, and others keep from acting on keys
/// meanwhile.
class TextInputOwnership
{
public:
    /// Is told about the owner, on the thread of the text field.
    class Listener
    {
    public:
        virtual void OnTextInputAcquired( GuiTextEditNode* editNode ) = 0;
        virtual void OnTextInputUpdate( float seconds, GuiTextEditNode* editNode ) = 0;
        virtual void OnTextInputReleased() = 0;

    protected:
        ~Listener() = default;
    };

    static TextInputOwnership* Instance();

    /// The listener stays until the process ends.
    void AddListener( Listener* listener );

    /// Answers the field, or null when there is an owner already.
    GuiTextEditNode* Acquire( GuiTextEditNode* editNode );

    /// Does nothing for a field that is not the owner, as does Update.
    void Release( GuiTextEditNode* editNode );

    /// The owner calls it in every frame.
    void Update( float seconds, GuiTextEditNode* editNode );

private:
    std::recursive_mutex m_mutex; ///< listeners may call back
    ListenerList<Listener> m_listeners;
    GuiTextEditNode* m_owner = nullptr;
};

} // namespace Vorl
