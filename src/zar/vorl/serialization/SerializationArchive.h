#pragma once

#include <functional>

#include <vorl/base/NameValuePair.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/serialization/SerializeException.h>

namespace Vorl
{

class SeekableStream;

/// Stores reflected values and finds them again. The same calls write or read, as the archive was made:
///
///     bool SerializeWeapon( SerializationArchive& archive, Weapon& weapon )
///     {
///         archive.Serialize( "damage", weapon.damage );
///         archive.Serialize( "name", weapon.name );
///         return true;
///     }
///
/// Types that describe their fields need no such function. TextSerializer keeps values in a property tree,
/// BinarySerializer in a stream.
///
/// Every call answers whether a value was written or read. One that is not there is no fault: the object
/// stays as it was. One that cannot be read stays as it was too, is reported once with its place, and ends the
/// reading of the values around it, but for those in a SalvageScope; what was read before stays read. What a text
/// says of an object that nobody asks for is logged.
class SerializationArchive
{
public:
    enum class Mode
    {
        Writing = 0,
        Reading = 1
    };

    virtual ~SerializationArchive() = default;

    SerializationArchive( const SerializationArchive& ) = delete;
    SerializationArchive& operator=( const SerializationArchive& ) = delete;

    bool IsLoading() const { return m_mode == Mode::Reading; }

    /// Whether the values around one that could only be read in part keep it: see SalvageScope. Then its serializer
    /// need not fail, as what it lacks has been told.
    bool AcceptsParts() const { return m_acceptsParts; }

    /// The hash of the archive's class name.
    virtual TypeHash GetTypeHash() const = 0;

    /// Whether values are found by their names. Other forms know only the order in which they were written.
    bool IsText() const { return GetTypeHash() == ToTypeHash( "TextSerializer" ); }

    /// A value under a name. Called for a part of another value it throws a SerializeException on, else it
    /// answers it with false. `storage` is the value, or the pointer that holds it.
    bool SerializeNamedValue(
        const Type& type, const char* name, void* storage, const Holding& holding = cInPlace );

    /// The value is stored like a field of its type, so it may be a smart pointer.
    template<class T>
    bool Serialize( const char* name, T& value )
    {
        return SerializeNamedValue( TypeOf<T>(), name, &value, FieldTraits<T>::cHolding );
    }

    template<class T>
    bool Serialize( NameValuePair<T> pair )
    {
        return Serialize( pair.name, *pair.value );
    }

    /// A value under the name of its type, as the sequences of stores and events are kept. What goes
    /// wrong in it does not end the value around it.
    bool SerializeObject( const Type& type, void* storage, const Holding& holding = cInPlace );

    template<class T>
    bool SerializeValue( T& value )
    {
        return SerializeObject( TypeOf<T>(), &value, FieldTraits<T>::cHolding );
    }

    /// A text under a name, with the same rule. That it is missing when reading is logged.
    bool SerializeString( const char* name, UtfString& text );

    /// Calls a function that stores several values as one thing. What it throws is treated like what goes wrong
    /// in a value under a name, or ends nothing but this where the value around it can do without.
    bool TrySerialize( const std::function<void()>& serialize, bool isNeeded = true );

    /// The fields of an object and of its bases, as part of the value that is being written or read.
    void SerializeFields( const Type& type, void* object );

    /// Calls a function whose values are kept from one version of a program to the next. A text tells by itself what it
    /// holds. Bytes do not: behind them stand the forms of the given types, whose objects are stored as they are
    /// described, and what code has asked for, such as the serializers of types. What differs by now is named, and
    /// refused before it is read; only behind the others, code may ask for more. Reading needs no types.
    virtual void SerializeChecked(
        const std::function<void()>& serialize, Vector<const Type*> /*types*/ = {} )
    {
        serialize();
    }

    /// Bytes as one block.
    virtual bool SerializeBytes( const char* name, Vector<std::uint8_t>& bytes ) = 0;

    // The structure of what is stored, for serializers that go beyond named values.

    /// The name of a value that is stored in the open one without an entry of its own.
    static constexpr char cInline[] = "";

    /// Opens a value that holds others. While reading it answers whether the value is there; EndValue follows
    /// in either case.
    bool BeginValue( const char* name );
    void EndValue( const char* name );

    /// While reading a text: goes on to the next value inside the open one and answers its name, null when
    /// none is left. Reading that name then gives this very value.
    virtual const char* NextChildName() = 0;

    /// While reading a text: whether the open value holds one of that name that has not been read.
    virtual bool HasValue( const char* name ) = 0;

    /// While reading a text: what stands beside the name of the open value, as in "colour red"; empty where
    /// nothing does.
    virtual UtfStringView TakeText() { return {}; }

    /// Passes over the next value that BeginValue or a described object has written, whatever its type is.
    virtual void SkipValue() = 0;

    /// The number of elements in the open value: writes the given one, or answers the stored one, which is
    /// never more than there is data for.
    virtual std::uint32_t SerializeElementCount( std::uint32_t count ) = 0;

    /// What a binary archive writes to or reads from; null for a text.
    virtual SeekableStream* GetStream() { return nullptr; }

    /// How many values around the current call are being written or read.
    int GetNestingDepth() const { return m_nestingDepth; }

    /// Ends the reading or writing of the current value, with the place added to the message. An archive that has
    /// passed over what it could not read can go on behind it, even if it is no text.
    [[noreturn]] void Fail( UtfStringView message, bool isPassed = false ) const;

protected:
    explicit SerializationArchive( Mode mode )
        : m_mode( mode )
    {
    }

    virtual bool OpenValue( const char* name ) = 0;
    virtual void CloseValue() = 0;

    /// A number, enumeration or text.
    virtual bool SerializePlainValue( const Type& type, const char* name, void* value ) = 0;

    /// Whether a pointer is empty; answers it.
    virtual bool SerializeNull( bool isNull ) = 0;

    /// The type of the next value where it differs from object to object. While reading it answers null when a
    /// text has no such value.
    virtual const Type* SerializeElementType( const Type* type ) = 0;

    /// While reading: fails unless an element of the type follows, as far as the form tells.
    virtual void ExpectElement( const Type& type ) = 0;

    /// While reading a text: logs what nobody has read of the open value, which is of that type. Each text once.
    virtual void LogUnknown( const Type& ) {}

    /// The names of the open values, as a person finds them.
    virtual UtfString GetPlace() const = 0;

    /// Who asks for values by code, which may change: the serializer of a type, for one.
    struct Asker
    {
        std::uint32_t id = 0;          ///< 0 where descriptions alone say what is stored
        const char* ownName = cInline; ///< of the one value that the code stands for, which others choose
        std::uint32_t lastName = 0;    ///< the hash of what it asked for before
    };

    /// Hears of each value that code asks for, before it is written or read. One that only holds others has no type.
    virtual void OnAsked( const char* /*name*/, const Type* /*type*/, PointerKind /*kind*/ ) {}

    Asker m_asker;

private:
    friend class AskerScope;
    friend class SalvageScope;
    friend class SerializerCustomizer;

    template<class T>
    static const Type& TypeOf()
    {
        static const Type& type = *GetTypeRegistry().GetType<typename FieldTraits<T>::Value>();
        return type;
    }

    /// Reports what the call throws, and goes back to where it began. Then it throws it on, or answers false.
    template<class Call>
    bool Guard( Call call, bool passOn );
    void Recover( SerializeException& exception, int openValues, int nestingDepth );

    void Ask( const char* name, const Type* type, PointerKind kind = PT_VALUE )
    {
        if ( m_asker.id != 0 && ( type || name != cInline ) )
            OnAsked( name, type, kind );
    }

    /// BeginValue for what descriptions tell.
    bool Open( const char* name );

    const Mode m_mode;
    int m_nestingDepth = 0;
    int m_openValues = 0;
    bool m_salvages = false;
    bool m_acceptsParts = false;
    int m_failureCount = 0;
    Vector<std::uint32_t> m_reported; ///< hashes of the failures that were told
};

/// While it lives, an archive is asked by code that stores more than descriptions tell. See SerializeChecked.
class AskerScope
{
public:
    explicit AskerScope( SerializationArchive& archive, std::uint32_t id = 1,
        const char* ownName = SerializationArchive::cInline )
        : m_archive( archive )
        , m_outer( std::exchange( archive.m_asker, { id, ownName } ) )
    {
    }

    ~AskerScope() { m_archive.m_asker = m_outer; }

    AskerScope( const AskerScope& ) = delete;
    AskerScope& operator=( const AskerScope& ) = delete;

private:
    SerializationArchive& m_archive;
    const SerializationArchive::Asker m_outer;
};

/// While it lives, what cannot be read no longer ends the values around it: the archive passes over the innermost
/// field, element or named value, and goes on with the next. So a saved game keeps all that has not changed since.
/// Bytes can go on only where the type of an object is gone; other changes in them are refused before they are read.
class SalvageScope
{
public:
    /// One that does not salvage stands inside another, around values that are worth nothing by halves.
    explicit SalvageScope( SerializationArchive& archive, bool salvages = true )
        : SalvageScope( archive, salvages, salvages )
    {
    }

    /// Values that salvage on their own, as stores do, may be read in part also where nothing else can lack anything.
    SalvageScope( SerializationArchive& archive, bool salvages, bool acceptsParts )
        : m_archive( archive )
        , m_outer( std::exchange( archive.m_salvages, salvages ) )
        , m_outerAcceptsParts( std::exchange( archive.m_acceptsParts, acceptsParts ) )
        , m_failureCount( archive.m_failureCount )
    {
    }

    ~SalvageScope()
    {
        m_archive.m_salvages = m_outer;
        m_archive.m_acceptsParts = m_outerAcceptsParts;
    }

    SalvageScope( const SalvageScope& ) = delete;
    SalvageScope& operator=( const SalvageScope& ) = delete;

    /// Whether all could be read so far.
    bool IsWhole() const { return m_archive.m_failureCount == m_failureCount; }

private:
    SerializationArchive& m_archive;
    const bool m_outer;
    const bool m_outerAcceptsParts;
    const int m_failureCount;
};

template<class Call>
bool SerializationArchive::Guard( Call call, bool passOn )
{
    const int openValues = m_openValues;
    const int nestingDepth = m_nestingDepth;
    try
    {
        return call();
    }
    catch ( SerializeException& exception )
    {
        Recover( exception, openValues, nestingDepth );
        const bool goesOn = m_salvages && ( exception.isPassed || IsText() );
        if ( passOn && m_nestingDepth > 0 && !goesOn )
            throw;
        return false;
    }
}

} // namespace Vorl
