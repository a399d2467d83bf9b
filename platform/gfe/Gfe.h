#pragma once

#include <cstddef>
#include <cstdint>

/// The part of the highlights library that the engine calls, under the names it has there. It works in
/// memory, on one thread; tests answer its requests through GetHost (Host.h).
///
/// A request's parameters, and all that they point to, are read until its completion is called.
namespace Gfe
{

using Status = std::int32_t; ///< negative for a failure
using Handle = struct Connection*;
using Completion = void ( * )( Status status, void* context );

enum class Scope
{
    Highlights = 0,
    Video = 1,
    Screenshot = 2
};

enum class Permission
{
    Granted = 0,
    MustAsk = 1,
    Denied = 2
};

struct ScopePermission
{
    Scope scope = Scope::Highlights;
    Permission permission = Permission::Granted;
};

struct CreateParams
{
    const char* appName;
    const Scope* scopes;
    std::size_t scopeCount;
};

struct CreateResponse
{
    ScopePermission* permissions; ///< the caller's table
    std::size_t permissionCount;  ///< its room before the call, what it holds afterwards
};

struct PermissionParams
{
    const Scope* scopes;
    std::size_t scopeCount;
};

struct LocalizedText
{
    const char* locale;
    const char* text;
};

struct Highlight
{
    const char* id;
    bool userInterest;
    std::uint32_t tags;
    std::uint32_t significance;
    const LocalizedText* names;
    std::size_t nameCount;
};

struct ConfigureParams
{
    const Highlight* highlights;
    std::size_t highlightCount;
    const char* defaultLocale;
};

struct OpenGroupParams
{
    const char* groupId;
    const LocalizedText* descriptions;
    std::size_t descriptionCount;
};

struct CloseGroupParams
{
    const char* groupId;
    bool destroyHighlights;
};

struct GroupView
{
    const char* groupId;
    std::uint32_t tagFilter;
    std::uint32_t significanceFilter;
};

struct SummaryParams
{
    const GroupView* views;
    std::size_t viewCount;
};

struct VideoHighlightParams
{
    const char* groupId;
    const char* highlightId;
    std::int32_t startOffset; ///< milliseconds from now
    std::int32_t endOffset;
};

Status NVGSDK_Create( Handle* handle, const CreateParams* params, CreateResponse* response );

/// Ends the requests that are pending as failed. Their completions must send nothing more.
void NVGSDK_Release( Handle handle );

void NVGSDK_RequestPermissionsAsync( Handle, const PermissionParams*, Completion, void* context );
void NVGSDK_Highlights_ConfigureAsync( Handle, const ConfigureParams*, Completion, void* context );
void NVGSDK_Highlights_OpenGroupAsync( Handle, const OpenGroupParams*, Completion, void* context );
void NVGSDK_Highlights_CloseGroupAsync( Handle, const CloseGroupParams*, Completion, void* context );
void NVGSDK_Highlights_OpenSummaryAsync( Handle, const SummaryParams*, Completion, void* context );
void NVGSDK_Highlights_SetVideoHighlightAsync(
    Handle, const VideoHighlightParams*, Completion, void* context );

} // namespace Gfe
