#pragma once

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// The root of reflected polymorphic classes: whoever holds a base finds the object's own type by it.
class SelfAwareType
{
public:
    virtual ~SelfAwareType() = default;
    virtual const char* GetTypeName() const = 0;
    virtual TypeHash GetTypeHash() const = 0;
};

/// Answers for a class by its registered name. A class derives from it in place of its base:
///
///     class GuiImageDef : public SelfAware<GuiImageDef, GuiDef> { ... };
template<class Self, class Base = SelfAwareType>
class SelfAware : public Base
{
public:
    using Base::Base;

    const char* GetTypeName() const override { return Vorl::GetTypeName<Self>(); }

    TypeHash GetTypeHash() const override { return Vorl::GetTypeHash<Self>(); }
};

} // namespace Vorl
