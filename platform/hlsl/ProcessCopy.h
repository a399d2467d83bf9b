#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

/// Work in a copy of this process, which may crash, hang or run out of memory without harm. The two sides talk in
/// messages:
///
///     CallInCopy( []( Line& original ) { original.Send( DoWhatMayCrash( original.Receive().value() ) ); },
///         [&]( Line& copy )
///         {
///             copy.Send( question );
///             answer = copy.Receive().value_or( "It has crashed." );
///         } );
///
/// The copy stays for a moment in case that there is more to do.
namespace Hlsl
{

/// One side's end of the talk.
class Line
{
public:
    explicit Line( int socket )
        : m_socket( socket )
    {
    }

    Line( const Line& ) = delete;
    ~Line();

    /// What the other side no longer wants is lost.
    void Send( std::string_view message );
    /// Nothing when the other side has ended.
    std::optional<std::string> Receive();

private:
    bool ReceiveBytes( void* bytes, std::size_t size );

    const int m_socket;
};

/// Calls `work` there and `talk` here; meanwhile no other thread gets that copy. `work` finds everything as it was when
/// the copy was made, without the other threads and open files. Where there can be no copy, another thread calls it.
void CallInCopy( void ( *work )( Line& original ), const std::function<void( Line& copy )>& talk );

} // namespace Hlsl
