#pragma once

namespace Vorl
{

class Vfs;

/// Has GetVfs() give a file system while it lives. An application does that by itself; this is for tools and
/// tests that have none.
class VfsScope
{
public:
    explicit VfsScope( Vfs& vfs );
    ~VfsScope();

    VfsScope( const VfsScope& ) = delete;
    VfsScope& operator=( const VfsScope& ) = delete;

private:
    Vfs* m_previous;
};

} // namespace Vorl
