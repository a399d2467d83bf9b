#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Fbx
{

/// A part of a file: a name, values, and further records.
struct Record
{
    std::string_view name;
    std::size_t start;
    std::size_t values;
    std::size_t inside; ///< behind the values: here the records inside begin
    std::size_t end;
};

/// Reads the values of a record, one after the other. Each call fails where the next one is of another type.
class Values
{
public:
    Values( std::string_view bytes, bool isText )
        : m_rest( bytes )
        , m_isText( isText )
    {
    }

    bool Read( std::int64_t& number );
    bool Read( std::string_view& text );

private:
    std::string_view m_rest;
    bool m_isText;
};

/// Finds and changes what the parser does not read as it should. Both forms of file look the same from here.
///
///     Records records( file );
///     for ( const Record& object : records.Open( "Objects" ) )
///         if ( const auto times = records.Find( object, "KeyTime" ) )
///             records.Write( *times, Later( records.ReadArray<std::int64_t>( *times ) ) );
///     records.Apply( file );
class Records
{
public:
    explicit Records( std::string_view file );

    /// The records inside, in their order.
    std::vector<Record> Open( const Record& record ) const;
    /// Those inside of the first record with this name at the top.
    std::vector<Record> Open( std::string_view name ) const;

    std::optional<Record> Find( const Record& record, std::string_view name ) const;

    Values GetValues( const Record& record ) const
    {
        return { m_file.substr( record.values, record.inside - record.values ), IsText() };
    }

    /// The numbers of an array. Empty when it is none.
    template<class Number>
    std::vector<Number> ReadArray( const Record& record ) const;

    /// Puts other values in the place of a record's own. The file stays as it is until all changes are applied,
    /// after which nothing here is valid any more.
    template<class Number>
    void Write( const Record& record, const std::vector<Number>& array );
    void Write( const Record& record, std::string_view text );
    void Apply( std::string& file );

private:
    struct Change
    {
        std::size_t start, end;
        std::string values;
        std::int64_t growth = 0; ///< of the file up to here
    };

    bool IsText() const { return m_headSize == 0; }

    bool ReadHead( std::size_t at, std::size_t end, Record& record ) const;
    bool ReadBinaryHead( std::size_t at, std::size_t end, Record& record ) const;
    bool ReadTextHead( std::size_t at, std::size_t end, Record& record ) const;
    /// Where the changes put this place.
    std::size_t Move( std::size_t at ) const;
    void MoveHeads( const Record& above, std::string& out ) const;

    std::string_view m_file;
    std::size_t m_headSize = 0; ///< of the three numbers before each record of a binary file
    Record m_top;
    std::vector<Change> m_changes;
};

} // namespace Fbx
