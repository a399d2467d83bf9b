#include <list>

#include <gmock/gmock.h>

#include <platform/video/TestVideo.h>
#include <platform/video/VideoClipManager.h>

namespace
{

struct Player final : Theora::VideoClipManager
{
    explicit Player( std::string bytes )
        : VideoClipManager( 2 )
        , files{ std::move( bytes ) }
    {
    }

    ~Player() override { stopWorkers(); }

    std::unique_ptr<Theora::VideoDataSource> openDataSource( const std::string&, bool ) override
    {
        return std::make_unique<TestVideoSource>( files.back() );
    }

    void Start()
    {
        clip->load();
        activate( clip );
        clip->play();
        waitUntilIdle();
    }

    /// The number of the frame that is due then; -1 when there is no new one.
    int Advance( float seconds )
    {
        waitUntilIdle();
        update( seconds );
        const Theora::VideoFrame* frame = clip->getNextFrame();
        const int number = frame ? ( frame->texels[0] - 15 ) / 10 : -1;
        if ( frame )
            clip->popFrame();
        waitUntilIdle();
        return number;
    }

    std::list<std::string> files; ///< the last one counts; it changes only while the threads are idle
    const std::shared_ptr<Theora::VideoClip> clip = createVideoClip( "test", 0, false, false );
};

} // namespace

TEST( VideoClip, PacksThePictureOfEveryChromaFormat )
{
    for ( const th_pixel_fmt format : { TH_PF_420, TH_PF_422, TH_PF_444 } )
    {
        const TestVideo video{
            .width = 53, .height = 41, .frames = 2, .format = format, .left = 7, .top = 5 };
        Player player( video.Encode() );
        player.Start();
        ASSERT_EQ( player.clip->getStride(), 53 );
        ASSERT_EQ( player.clip->getHeight(), 41 );
        EXPECT_DOUBLE_EQ( player.clip->getDuration(), 0.2 );
        const std::uint8_t* texel = player.clip->getNextFrame()->texels.data();
        int worst = 0;
        for ( int y = 0; y < video.height; ++y )
            for ( int x = 0; x < video.width; ++x, texel += 4 )
                worst = std::max( { worst, std::abs( texel[0] - video.GetLuma( 0 ) ),
                    std::abs( texel[1] - video.GetU( x ) ), std::abs( texel[2] - video.GetV( y ) ) } );
        EXPECT_LE( worst, 9 ) << format;
    }
}

TEST( VideoClip, PlaysPausesEndsAndRepeats )
{
    Player player( TestVideo{ .frames = 5 }.Encode() );
    player.Start();
    EXPECT_EQ( player.Advance( 0.05f ), 0 );
    EXPECT_EQ( player.Advance( 0.01f ), -1 );
    player.clip->pause();
    EXPECT_EQ( player.Advance( 1 ), -1 );
    player.clip->play();
    player.clip->setAutoRestart( true );
    EXPECT_EQ( player.Advance( 0.3f ), 3 );
    EXPECT_EQ( player.Advance( 0.3f ), 1 );

    player.clip->setAutoRestart( false ); // the third run has been begun
    EXPECT_FALSE( player.clip->isDone() );
    EXPECT_EQ( player.Advance( 0.6f ), 4 );
    EXPECT_TRUE( player.clip->isDone() );
    EXPECT_FALSE( player.clip->takeError() );
}

TEST( VideoClip, LeavesTimeForFramesThatItsFileLeavesOut )
{
    Player player( TestVideo{ .frames = 5, .spacing = 3 }.Encode() );
    player.Start();
    EXPECT_DOUBLE_EQ( player.clip->getDuration(), 1.3 );
    EXPECT_EQ( player.Advance( 0.65f ), 2 );
    player.clip->setAutoRestart( true );
    EXPECT_EQ( player.Advance( 0.7f ), 0 );
}

TEST( VideoClip, IsDoneWhenItsLastPictureHasHadItsTime )
{
    Player player( TestVideo{ .frames = 5 }.Encode() );
    player.Start();
    EXPECT_EQ( player.Advance( 0.45f ), 4 );
    EXPECT_FALSE( player.clip->isDone() );
    player.Advance( 0.1f );
    EXPECT_TRUE( player.clip->isDone() );
}

TEST( VideoClip, FollowsItsFileFromOneRepeatToTheNextAndWaitsWhileThatIsBroken )
{
    Player player( TestVideo{ .frames = 2 }.Encode() );
    player.clip->setNumPrecachedFrames( 1 );
    player.clip->setAutoRestart( true );
    player.Start();
    const auto play = [&]( float seconds )
    {
        int width = 0;
        for ( float time = 0; time < seconds; time += 0.1f )
        {
            player.waitUntilIdle();
            player.update( 0.1f );
            if ( const Theora::VideoFrame* frame = player.clip->getNextFrame() )
            {
                width = frame->width;
                player.clip->popFrame();
            }
        }
        player.waitUntilIdle();
        return width;
    };
    EXPECT_EQ( play( 1 ), 32 );
    player.files.push_back( TestVideo{ .width = 48, .frames = 2 }.Encode() );
    EXPECT_EQ( play( 1 ), 48 );
    player.files.push_back( "half written" );
    play( 3 );
    EXPECT_EQ( player.clip->takeError(), "it is no Ogg Theora file" );
    EXPECT_EQ( play( 3 ), 0 );
    EXPECT_FALSE( player.clip->takeError() || player.clip->isDone() );
    player.files.push_back( TestVideo{ .width = 64, .frames = 2 }.Encode() );
    EXPECT_EQ( play( 2 ), 64 );
}

TEST( VideoClip, BeginsWhenItsFileIsMendedIfItRepeats )
{
    Player player( "half written" );
    player.clip->setAutoRestart( true );
    EXPECT_ANY_THROW( player.Start() );
    player.activate( player.clip );
    player.clip->play();
    EXPECT_EQ( player.Advance( 2 ), -1 );
    EXPECT_FALSE( player.clip->takeError() || player.clip->isDone() );
    player.files.push_back( TestVideo{}.Encode() );
    player.Advance( 2 );
    EXPECT_EQ( player.Advance( 0.25f ), 2 );
}

TEST( VideoClip, ShowsWhatACutOffFileHasAndThenSaysSo )
{
    const std::string whole = TestVideo{ .frames = 5 }.Encode();
    Player player( whole.substr( 0, whole.size() - 40 ) );
    player.Start();
    EXPECT_FALSE( player.clip->takeError() );
    EXPECT_EQ( player.Advance( 1 ), 3 );
    EXPECT_TRUE( player.clip->isDone() );
    EXPECT_EQ( player.clip->takeError(), "it is cut off" );
    EXPECT_FALSE( player.clip->takeError() );
}

TEST( VideoClip, RefusesHugePicturesAndWhatIsNoVideo )
{
    std::string huge = TestVideo().Encode();
    auto* begin = reinterpret_cast<unsigned char*>( huge.data() ) + huge.find( "OggS", 1 );
    ogg_page page{ begin, 28, begin + 28, begin[27] };
    std::memset( page.body + 10, 0xF4, 4 ); // the frame's size, in blocks of 16
    ogg_page_checksum_set( &page );
    for ( const auto& [file, fault] :
        { std::pair<std::string, const char*>( huge, "its pictures are too large" ),
            { "", "it is no Ogg Theora file" } } )
    {
        Player player( file );
        EXPECT_THAT( [&] { player.Start(); }, testing::ThrowsMessage<std::runtime_error>( fault ) );
        EXPECT_TRUE( player.clip->isDone() );
    }
}
