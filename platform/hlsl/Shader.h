#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <platform/com/Com.h>
#include <platform/hlsl/Spirv.h>

/// What stands behind both compilers. Compiled code is a checked container with what is known of a program, and with its
/// translation for Vulkan. So what compiles can also run:
///
///     const Compiled compiled = Compile( { .text = text, .entryPoint = "main", .target = "ps_5_0" } );
///     const std::optional<Shader> shader = ReadCode( compiled.code );
namespace Hlsl
{

/// A constant, or a member of one that is a structure.
struct Variable
{
    std::string name;
    D3D_SHADER_VARIABLE_CLASS kind = D3D_SVC_SCALAR;
    D3D_SHADER_VARIABLE_TYPE type = D3D_SVT_VOID;
    unsigned rows = 1;
    unsigned columns = 1;
    unsigned elements = 0; ///< 0: no array
    unsigned offset = 0;   ///< in its buffer or structure
    unsigned size = 0;
    bool used = false;
    std::vector<Variable> members;
};

/// A constant buffer, texture, buffer, sampler or acceleration structure.
struct Binding
{
    std::string name;
    D3D_SHADER_INPUT_TYPE type = D3D_SIT_CBUFFER;
    D3D_SRV_DIMENSION dimension = D3D_SRV_DIMENSION_UNKNOWN;
    unsigned slot = 0;
    unsigned count = 1;
    unsigned space = 0;
    bool compares = false; ///< a sampler, and the program reads with it so
    Variable constants;    ///< of a constant buffer: its size, and its variables as members

    /// The letter of its register: 'b', 't', 'u' or 's'.
    char GetRegisterKind() const;
};

/// An input or output of a shader. Semantics are in capitals.
struct Parameter
{
    std::string semantic;
    unsigned index = 0;
    D3D_NAME systemValue = D3D_NAME_UNDEFINED;
    D3D_REGISTER_COMPONENT_TYPE type = D3D_REGISTER_COMPONENT_FLOAT32;
    unsigned components = 4;
};

/// An entry point or an export, with what it and the functions that it calls use.
struct Function
{
    std::string name;
    std::vector<Binding> bindings;
};

struct Shader
{
    std::string sourceName;
    std::string target;
    std::vector<Function> functions; ///< the entry point, or the exports of a library
    std::vector<Parameter> inputs;
    std::vector<Parameter> outputs;
    Spirv spirv;

    bool IsLibrary() const { return target.starts_with( "lib_" ); }
};

struct Source
{
    std::string text;
    std::string name;
    std::string entryPoint;
    std::string target;
    bool rowMajor = false;
    std::vector<std::pair<std::string, std::string>> defines;
    /// The text of an included file, if there is one of that name.
    std::function<std::optional<std::string>( const std::string& name )> include;
    /// Whether what an included file includes is first asked for with that file's folder in front.
    bool includesBeside = false;
};

struct Compiled
{
    std::string code;   ///< empty when it failed
    std::string errors; ///< one line
};

Compiled Compile( const Source& source );

/// Nothing for what is no such code, or damaged.
std::optional<Shader> ReadCode( std::string_view code );

} // namespace Hlsl
