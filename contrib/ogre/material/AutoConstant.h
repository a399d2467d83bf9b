#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace Vorl
{

class AutoParamDataSource;
class ConstantWriter;

/// What a script says after the name of an automatic constant.
struct AutoArgument
{
    std::uint32_t index = 0; ///< of a light, a projector or a texture unit; for arrays, how many
    float factor = 1;        ///< of the time, or the length of its cycle
};

/// A value that the renderer supplies with every draw, such as "worldviewproj_matrix": a row of the dictionary.
struct AutoConstant
{
    enum class Extra : std::uint8_t
    {
        None,
        Index,
        Factor
    };

    using Evaluator = void ( * )( const AutoParamDataSource&, AutoArgument, const ConstantWriter& );

    std::string_view name;
    std::uint8_t valueCount;
    Extra extra;
    Evaluator evaluate;
    bool isInteger = false;
};

/// The dictionary. The place of a constant in it is its type number.
std::span<const AutoConstant> GetAutoConstants();

/// Null when there is none of exactly that name.
const AutoConstant* FindAutoConstant( std::string_view name );

} // namespace Vorl
