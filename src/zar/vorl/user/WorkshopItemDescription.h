#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

enum class WorkshopVote
{
    None = 0,
    Up = 1,
    Down = 2,
    Skipped = 3
};

/// What is known of an item of the workshop. It fills as the platform answers; a text that never arrives
/// stays its error key. Texts and picture are a stranger's.
class WorkshopItemDescription
{
public:
    explicit WorkshopItemDescription( std::uint64_t id )
        : m_id( id )
    {
    }

    virtual ~WorkshopItemDescription() = default;

    /// Whether all that a search waits for has arrived, or never will.
    virtual bool IsComplete() const { return true; }

    std::uint64_t GetId() const { return m_id; }

    const UtfString& GetTitle() const { return m_title; }

    const UtfString& GetDescription() const { return m_description; }

    const UtfString& GetAuthor() const { return m_author; }

    std::uint64_t GetOwnerId() const { return m_ownerId; }

    float GetScore() const { return m_score; }

    std::uint32_t GetTimeCreated() const { return m_timeCreated; }

    std::uint32_t GetTimeUpdated() const { return m_timeUpdated; }

    std::int32_t GetFileSize() const { return m_fileSize; }

    /// The bytes of a picture file; empty without one.
    const Vector<std::uint8_t>& GetPreviewImage() const { return m_previewImage; }

    WorkshopVote GetOwnVote() const { return m_ownVote; }

    std::uint64_t GetUniqueSubscriptions() const { return m_uniqueSubscriptions; }

    void SetId( std::uint64_t id ) { m_id = id; }

    void SetTitle( UtfString title ) { m_title = std::move( title ); }

    void SetDescription( UtfString description ) { m_description = std::move( description ); }

    void SetAuthor( UtfString author ) { m_author = std::move( author ); }

    void SetOwnerId( std::uint64_t ownerId ) { m_ownerId = ownerId; }

    void SetScore( float score ) { m_score = score; }

    void SetTimeCreated( std::uint32_t time ) { m_timeCreated = time; }

    void SetTimeUpdated( std::uint32_t time ) { m_timeUpdated = time; }

    void SetFileSize( std::int32_t bytes ) { m_fileSize = bytes; }

protected:
    Vector<std::uint8_t> m_previewImage;
    WorkshopVote m_ownVote = WorkshopVote::None;
    std::uint64_t m_uniqueSubscriptions = 0;

private:
    std::uint64_t m_id;
    UtfString m_title = "ERROR_WORKSHOP_ITEM_TITLE";
    UtfString m_description = "ERROR_WORKSHOP_ITEM_DESCRIPTION";
    UtfString m_author = "ERROR_WORKSHOP_ITEM_AUTHOR";
    std::uint64_t m_ownerId = 0;
    float m_score = 0;
    std::uint32_t m_timeCreated = 0;
    std::uint32_t m_timeUpdated = 0;
    std::int32_t m_fileSize = 0;
};

} // namespace Vorl
