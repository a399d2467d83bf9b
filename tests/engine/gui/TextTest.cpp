#include <engine/gui/GuiTest.h>

#include <vorl/gui/text/Dictionary.h>
#include <vorl/gui/text/Font.h>

using GuiTextTest = GuiTest;

TEST_F( GuiTextTest, RowsBreakAtBlanksAndInsideWordsOnlyIfTheyMust )
{
    const auto font = Font::OpenSystemFont( "DejaVu Sans Mono" );
    const float width = font->GetGlyph( 'a' ).advance * 20;
    const std::pair<const char*, std::vector<int>> cCases[] = { { "", { 0 } }, { "ab c", { 4 } },
        { "ab cd", { 3, 2 } }, { "abcd   e", { 7, 1 } }, { "a bcdefghijk", { 2, 4, 4, 2 } },
        { "a\n", { 2, 0 } } };
    TextLayout layout;
    for ( const auto& [text, counts] : cCases )
    {
        const Vector<TextChar> characters = ParsePlainText( text );
        layout.LayOut( characters, font.get(), { 20, width, 4.5f * width } );
        std::vector<int> found;
        for ( const TextRow& row : layout.GetRows() )
            found.push_back( row.count );
        EXPECT_EQ( found, counts ) << text;
        EXPECT_LE( layout.GetSize().x, 4.5f * width );
    }
    EXPECT_EQ( layout.GetCharLineAndColumn( 2 ).line, 1 );
    EXPECT_EQ( layout.GetCharAdvance( 2 ), 0 );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "out of range" } );
}

TEST_F( GuiTextTest, MarkupPlainTextAndPasswords )
{
    model->Set( "n", 0.1f );
    auto* text = Open( "t { type text_line; style { font \"DejaVu Sans\" } }" ).Find<GuiTextLine>( "t" );
    text->SetText( "a<color=255,0,0>b</color><br>1<2 <$n><$none><i></color>" );
    EXPECT_EQ( text->GetShownText(), "ab\n1<2 0.1<i></color>" );
    Frame();
    EXPECT_EQ( GetCorners( text ).at( 6 ).color, Color::Red );
    EXPECT_EQ( GetCorners( text ).at( 12 ).color, Color::White );

    text->SetPlainText( true );
    text->SetText( "menu_title" );
    EXPECT_EQ( text->GetShownText(), "menu_title" );
    text->SetText( "AVAA" );
    EXPECT_LT( text->GetCharAdvance( 0 ), text->GetCharAdvance( 3 ) ); // kerning

    text->SetPassword( true );
    text->SetText( "<br>😀x" );
    EXPECT_EQ( text->GetShownText(), "******" );
    EXPECT_EQ( text->GetCharAdvance( 5 ), 0 );
    EXPECT_FLOAT_EQ( text->GetCharX( 0, 7 ), text->GetTextWidth() );
}

TEST_F( GuiTextTest, TextThatNamesNoFontLooksAlikeOnEachSystem )
{
    const auto getWidth = []( const char* name )
    { return Font::OpenSystemFont( name )->GetGlyph( 'M' ).advance; };
    const float width = getWidth( "DejaVu Sans" );
    ASSERT_NE( width, getWidth( "DejaVu Serif" ) );
    WriteWholeFile( folder / "fonts.conf",
        "<fontconfig><dir>/usr/share/fonts</dir><cachedir>" + folder / "cache" +
            "</cachedir><alias binding='same'><family>arial</family><prefer><family>DejaVu "
            "Serif</family></prefer>"
            "</alias></fontconfig>" );
    setenv( "FONTCONFIG_FILE", ( folder / "fonts.conf" ).c_str(), 1 );
    EXPECT_EQ( getWidth( GuiTextStyleDef().font.GetString() ), width );
    unsetenv( "FONTCONFIG_FILE" );
}

TEST_F( GuiTextTest, APageThatGainsGlyphsIsReplaced )
{
    const auto font = Font::OpenSystemFont( "arial" );
    GlyphAtlas atlas;
    const GlyphAtlas::Entry plain = atlas.Get( *font, font->GetGlyph( 'O' ).index, 48, false );
    const auto page = atlas.GetPage( plain.page );
    const auto pixels = page->pixels;
    EXPECT_EQ( std::ranges::max( pixels ), 255 );

    const GlyphAtlas::Entry field = atlas.Get( *font, font->GetGlyph( 'O' ).index, 48, true );
    EXPECT_LT( field.box.min.x, plain.box.min.x );
    EXPECT_TRUE( page->pixels == pixels && atlas.GetPage( field.page )->pixels != pixels );

    for ( int size = 900; !atlas.ClearIfOvergrown(); ++size )
        ASSERT_GE( atlas.Get( *font, font->GetGlyph( 'O' ).index, size, false ).page, 0 );
    EXPECT_EQ( atlas.GetPageCount(), 0 );
}

TEST_F( GuiTextTest, TheDictionaryFollowsItsFiles )
{
    const auto translate = []( StringHash language )
    {
        UtfString text = "-";
        Dictionary::Instance()->FindTranslation( "saying", text, language );
        return text;
    };
    Write( "localizations.csv", "key,german,english\r\nsaying,,\"He said \"\"no\"\",\nand left\"\r\n" );
    EXPECT_EQ( translate( {} ), "He said \"no\",\nand left" );
    EXPECT_EQ( translate( "german" ), "-" );

    Write( "localizations.csv", "key,german\nsaying,Ja\n" );
    EXPECT_TRUE( Eventually( [&] { return translate( "german" ) == "Ja"; } ) );
    for ( const std::string& broken : { std::string( "key,german\nsaying,\"Nein\n" ),
              std::string( "key;german\nsaying;Nein\n" ), "key,german" + std::string( 2000, ',' ) } )
    {
        Write( "localizations.csv", broken );
        EXPECT_TRUE( Eventually( [&] { return !reports.TakeAssertions().empty(); } ) );
        EXPECT_EQ( translate( "german" ), "Ja" );
    }
    std::filesystem::create_directory( folder / "more" );
    Write( "more/localizations.csv", "key, german\nsaying,Doch\n" );
    EXPECT_TRUE( Eventually( [&] { return translate( "german" ) == "Doch"; } ) );
    reports.TakeAssertions();
    g_languages.SetValue( "germna" );
    for ( int i = 0; i < 2; ++i )
        EXPECT_EQ( translate( {} ), "-" );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: no localizations.csv has the language 'germna'" } );
    g_languages.ResetToDefault();
}

TEST_F( GuiTextTest, TheDictionaryReadsWhatSpreadsheetsWrite )
{
    const std::pair<const char*, const char*> cases[] = {
        { "key,german\rsaying,Ja\r", "Ja" },
        { "key, german\nsaying, \"Ja, gern\"\n", "Ja, gern" },
        { "key,german\r\nsaying,\"Spielst\xE4nde\r\nf\xFCr 5 \x80\"\r\n", "Spielstände\nfür 5 €" },
        { "key,german\nsaying,Grüße\npasted,Gr\xFC\xDF"
          "e\n",
            "Grüße" },
    };
    for ( const auto& [file, saying] : cases )
    {
        ASSERT_TRUE( Dictionary::Instance()->SetFile( "spreadsheet/localizations.csv", file ) );
        UtfString text;
        EXPECT_TRUE( Dictionary::Instance()->FindTranslation( "saying", text, "german" ) );
        EXPECT_EQ( text, saying );
    }
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "Line 2 is no UTF-8, and is taken for Windows-1252. Save the file as UTF-8",
            "Line 3 is no UTF-8, and is taken for Windows-1252. Save the file as UTF-8" } ) );
}

TEST_F( GuiTextTest, ACommaThatCutsATextIsTold )
{
    reports.TakeLines();
    ASSERT_TRUE( Dictionary::Instance()->SetFile(
        "cut/localizations.csv", "key,german\nsaying,Ja, gern\nwhole,Ja,,\n" ) );
    EXPECT_THAT(
        reports.TakeLines(), testing::ElementsAre( testing::HasSubstr( "`saying` has more texts" ) ) );
}

TEST_F( GuiTextTest, AnEditedStyleIsThatOfTheNextItem )
{
    Write( "loud.textstyle", "char_height 20\n" );
    const auto def = ReadGuiFile( MakeFile( "t { type text_line; content a b; style_name loud }" ) );
    const auto getHeight = [&]
    { return gui.GetScene().AddScreen( def, "test", model ).FindChild( "t" )->GetSize().y; };
    const float height = getHeight();
    Write( "loud.textstyle", "char_height 40\n" );
    EXPECT_TRUE( Eventually( [&] { return getHeight() == 2 * height; } ) );
}

TEST_F( GuiTextTest, BlanksAreThoseOfTheFont )
{
    for ( const int size : { 10, 40 } )
    {
        const std::string style =
            " style { char_height " + std::to_string( size ) + "; font \"DejaVu Sans\" } }";
        GuiRootGroup& screen = Open(
            "a { type text_line; content ab;" + style + "b { type text_line; content \"a b\";" + style );
        const float blank = screen.FindChild( "b" )->GetSize().x - screen.FindChild( "a" )->GetSize().x;
        EXPECT_NEAR(
            blank / float( size ), Font::OpenSystemFont( "DejaVu Sans" )->GetGlyph( ' ' ).advance, 0.01 );
    }
}
