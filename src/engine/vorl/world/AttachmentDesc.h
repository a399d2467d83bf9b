#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The bone that an entity made from a template hangs from.
struct AttachmentDesc
{
    UtfString attachment;

    static void Describe( TypeBuilder<AttachmentDesc>& type );
};

} // namespace Vorl
