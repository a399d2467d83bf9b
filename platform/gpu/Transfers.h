#pragma once

#include <platform/gpu/Access.h>
#include <platform/gpu/Commands.h>

/// The commands that are really carried out, and need nothing bound.
namespace Gpu
{

void Run( const Commands::Transition& command, Access& access );
void Run( const Commands::OrderWrites& command, Access& access );
void Run( const Commands::CopyBytes& command, Access& access );
void Run( const Commands::CopyTexels& command, Access& access );
void Run( const Commands::ExchangeContents& command, Access& access );
void Run( const Commands::Clear& command, Access& access );
void Run( const Commands::Discard& command, Access& access );
void Run( const Commands::GenerateMips& command, Access& access );
void Run( const Commands::Present& command, Access& access );

} // namespace Gpu
