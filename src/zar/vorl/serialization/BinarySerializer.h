#pragma once

#include <array>

#include <vorl/base/SmallVector.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/serialization/StoredForm.h>

namespace Vorl
{

/// Keeps values in memory one behind the other, in the form that the processor has them. It knows no names:
/// what reads must ask for the same values in the same order as what wrote them.
///
/// Objects and containers begin with their size, so that one whose type is unknown can be passed over.
class BinarySerializer final : public SerializationArchive
{
public:
    /// Begins at the stream's position.
    BinarySerializer( MemoryStream& stream, Mode mode );

    TypeHash GetTypeHash() const override;

    MemoryStream* GetStream() override { return &m_stream; }

    bool SerializeBytes( const char* name, Vector<std::uint8_t>& bytes ) override;

    const char* NextChildName() override { return nullptr; }

    bool HasValue( const char* ) override { return false; }

    void SkipValue() override;
    std::uint32_t SerializeElementCount( std::uint32_t count ) override;
    void SerializeChecked( const std::function<void()>& serialize, Vector<const Type*> types = {} ) override;

protected:
    bool OpenValue( const char* name ) override;
    void CloseValue() override;
    bool SerializePlainValue( const Type& type, const char* name, void* value ) override;
    bool SerializeNull( bool isNull ) override;
    const Type* SerializeElementType( const Type* type ) override;
    void ExpectElement( const Type& type ) override;
    UtfString GetPlace() const override;
    void OnAsked( const char* name, const Type* type, PointerKind kind ) override;

private:
    class RequestsScope;

    /// What code asks for in the innermost SerializeChecked, and what only the data tells of.
    struct Requests
    {
        UnorderedSet<std::uint32_t> hashes; ///< of each value with the one before it
        Vector<const Type*> types; ///< while writing: of those values, and of objects behind pointers
        UnorderedSet<const Type*> objectTypes;
        std::array<std::uint32_t, 64> recent{}; ///< some of the hashes, each where its lowest bits say
        Vector<SavedForm> missing; ///< while reading: of the types that were not there when it began

        const SavedForm* FindMissing( TypeHash type ) const;
    };

    struct Block
    {
        const char* name;
        std::int64_t begin; ///< behind the size
        std::int64_t end;   ///< while reading
    };

    /// How many bytes the open value still has.
    std::int64_t GetRest() const { return m_blocks.back().end - m_stream.Tell(); }

    void Write( const void* data, std::size_t size );
    /// The next bytes of the open value; fails when it has fewer.
    const char* Read( std::size_t size );
    std::uint32_t ReadSize();

    MemoryStream& m_stream;
    SmallVector<Block, 16> m_blocks;
    Requests* m_requests = nullptr;
    UnorderedSet<UtfString> m_lostTypes; ///< their names, each of which has been told
};

} // namespace Vorl
