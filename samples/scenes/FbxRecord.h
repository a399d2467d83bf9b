#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace Samples
{

/// One record of an FBX document: a name, its values and the records below it.
///
///     FbxRecord model{ "Model", { id, FbxName{ "rock", "Model" }, "Mesh" } };
///     model.Add( { "Version", { 232 } } );
struct FbxRecord
{
    /// The name of an object with its class. The two file forms join them differently.
    struct Name
    {
        std::string name;
        std::string type;
    };

    /// Raw bytes, for example an embedded picture.
    struct Bytes
    {
        std::string data;
    };

    /// Only bytes, as sound tracks have them, are without a sign.
    using Value = std::variant<uint8_t, int32_t, int64_t, double, std::string, Name, Bytes,
        std::vector<int32_t>, std::vector<int64_t>, std::vector<float>, std::vector<double>>;

    std::string name;
    std::vector<Value> values;
    std::vector<FbxRecord> children;

    FbxRecord& Add( FbxRecord child ) { return children.emplace_back( std::move( child ) ); }
};

/// The forms in which an FBX file is written.
enum class FbxForm
{
    Text,
    Binary,
    Deflated ///< as programs write it today: binary, with large sizes and small arrays
};

/// The file (version 7.4, deflated 7.5) with the given top-level records.
std::string WriteFbx( const std::vector<FbxRecord>& records, FbxForm form );

} // namespace Samples
