#pragma once

#include <contrib/ogre/material/AutoConstant.h>
#include <contrib/ogre/material/ShaderConstant.h>
#include <contrib/ogre/material/SharedParameters.h>

namespace Vorl
{

/// The values that a draw brings itself. They hold over all that its material says of floats.
class CustomParameterSource
{
public:
    /// Empty when it has none of that name.
    virtual std::span<const float> FindCustomParameter( IdString name ) const = 0;

protected:
    ~CustomParameterSource() = default;
};

/// Where the constants of a program get their values: from the automatic constant that is bound to them, else from
/// the first shared set that has their name, else from what was set here. Names are looked up when they are bound.
///
///     ProgramParameters parameters( program.getConstantLayout() );
///     parameters.SetNamedConstant( "tint", std::array{ 1.0f, 0.5f, 0.5f } );
///     parameters.SetNamedAutoConstant( "wvp", *FindAutoConstant( "worldviewproj_matrix" ) );
///
/// Any number of threads may fill buffers from it while none changes it.
class ProgramParameters
{
public:
    /// What each instance of an instanced draw has its own value of.
    struct InstancedConstant
    {
        IdString name; ///< empty when there is none
        Math::Vector4 value;
    };

    /// Those of a program without constants.
    ProgramParameters();
    explicit ProgramParameters( SharedPtr<const ConstantLayout> layout );

    const ConstantLayout& GetLayout() const { return *m_layout; }

    // Matrices are given row by row. No constant takes more than it holds. False: it has none of that name.
    bool SetNamedConstant( StringHash name, std::span<const float> values );
    bool SetNamedConstant( StringHash name, std::span<const std::int32_t> values );
    bool SetNamedAutoConstant( StringHash name, const AutoConstant& automatic, AutoArgument argument = {} );

    // The same for a constant of the layout.
    void SetMatrix( const ShaderConstant& constant, const Math::Matrix4& matrix );
    void SetAutoConstant(
        const ShaderConstant& constant, const AutoConstant& automatic, AutoArgument argument );
    void ClearAutoConstant( const ShaderConstant& constant );

    /// Whether any constant gets its value from that one.
    bool HasAutoConstant( const AutoConstant& automatic ) const
    {
        return std::ranges::count( m_autoBindings, automatic.evaluate, &AutoBinding::evaluate ) != 0;
    }

    /// One whose name is in use already is passed over.
    void AddSharedParameters( const SharedPtr<const SharedParameters>& set );

    const InstancedConstant& GetInstancedConstant() const { return m_instanced; }

    void SetInstancedConstant( const InstancedConstant& instanced ) { m_instanced = instanced; }

    /// Writes all GetLayout().GetBufferSize() bytes.
    void Fill(
        void* destination, const AutoParamDataSource& source, const CustomParameterSource* custom ) const;

private:
    struct AutoBinding
    {
        const ShaderConstant* constant;
        AutoConstant::Evaluator evaluate;
        AutoArgument argument;
    };

    struct SharedBinding
    {
        const ShaderConstant* constant;
        SharedPtr<const SharedParameters::Constant> source;
    };

    template<class Number>
    bool SetNamed( StringHash name, std::span<const Number> values );

    SharedPtr<const ConstantLayout> m_layout;
    Vector<std::byte> m_buffer; ///< with the values that were set, and zeros
    Vector<AutoBinding> m_autoBindings;
    Vector<SharedBinding> m_sharedBindings;
    Vector<SharedPtr<const SharedParameters>> m_sharedSets;
    InstancedConstant m_instanced;
};

} // namespace Vorl
