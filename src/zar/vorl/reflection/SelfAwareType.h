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

/// Answers for a class by its registered name, through whichever base it is reached. A class derives from it in
/// place of its bases, whose constructors it has:
///
///     class GuiImageDef : public SelfAware<GuiImageDef, GuiDef> { ... };
///     class AnimationGraph : public SelfAware<AnimationGraph, AnimationStateMachineNode, Resource> { ... };
template<class Self, class Base = SelfAwareType, class... MoreBases>
class SelfAware
    : public Base
    , public MoreBases...
{
public:
    using FirstBase = Base;
    using Base::Base;
    using MoreBases::MoreBases...;

    const char* GetTypeName() const override { return Vorl::GetTypeName<Self>(); }

    TypeHash GetTypeHash() const override { return Vorl::GetTypeHash<Self>(); }
};

/// The SelfAwareType part of an object; of several, that of its first base.
template<class T>
const SelfAwareType* ToSelfAware( const T* object )
{
    if constexpr ( std::is_convertible_v<const T*, const SelfAwareType*> )
        return object;
    else
        return ToSelfAware<typename T::FirstBase>( object );
}

namespace Detail
{

template<class T>
void AnswersFor( TypeHash ( T::* )() const, T* );

template<class T, class... Bases>
void AnswersFor( TypeHash ( SelfAware<T, Bases...>::* )() const, T* );

} // namespace Detail

/// Whether a class gives its own name, and not that of a base.
template<class T>
concept AnswersForItself = requires( T* object )
{
    Detail::AnswersFor( &T::GetTypeHash, object );
};

} // namespace Vorl
