/*
 * Tests slide shows from the writer up to the window that plays them. Many tests write a movie of
 * 120 by 80 into a temporary folder, open it again and compare colours, lengths or samples at
 * chosen times. Others open a collection window on a test catalog and work its dialogs and menu
 * commands, for which openWindowOn must come before data(). The last test lets a second process
 * mail a show and looks at the movie after that process has ended.
 */
#include "apps/folionix/slideshow/slide_show.h"

#include <set>

#include "apps/folionix/info/info_view.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/slideshow/slide_show_properties.h"
#include "apps/folionix/slideshow/slide_show_view.h"
#include "apps/folionix/slideshow/slide_show_writer.h"
#include "apps/folionix/slideshow/text_properties.h"
#include "apps/folionix/slideshow/texts.h"
#include "apps/folionix/slideshow/transitions.h"
#include "base/error/error.h"
#include "base/settings/prefs.h"
#include "cataloging/assets/audio_field.h"
#include "framework/controls/combo_popup_menu.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/gui/screen.h"
#include "platform/system/file_system.h"
#include "tests/support/file_dialog_input.h"
#include "tests/support/gui.h"
#include "tests/support/second_process.h"
#include "tests/support/started_model.h"
#include "tests/support/test_catalog.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_resources.h"

namespace slideshow {
namespace {

constexpr gui::Color kRed{255, 0, 0};
constexpr gui::Color kBlue{0, 0, 255};
// The default background of Settings in 8 bits: the high byte of 0xC0C0 is 192.
constexpr gui::Color kBackground{192, 192, 192};
// Counts single values and not moments in time, so the channels are multiplied in.
constexpr size_t kSamplesPerSecond = media::kSoundRate * media::kSoundChannels;

// The step is the picture's own number of channels, so a fourth channel would be skipped.
gui::Color colorAt(const media::Picture& picture, uint32_t x, uint32_t y) {
  const uint8_t* pixel = picture.row(y) + x * picture.channels;
  return {pixel[0], pixel[1], pixel[2]};
}

class SlideShowTest : public testing::Test {
 protected:
  SlideShowTest() {
    prefs_.settings.width = 120;
    prefs_.settings.height = 80;
    // Without compression the colours come back exactly and can be tested for equality.
    prefs_.settings.compression = Compression::kNone;
  }

  // Only the first slide decides whether there is a sound track, so a test with sound must have it
  // there.
  void write(const std::vector<Slide>& slides, bool withCaptions = false) {
    SlideShowWriter writer(prefs_, withCaptions);
    ASSERT_TRUE(writer.begin(path_, !slides.front().sound.empty()));
    // The last slide is known by its address, which is why the loop must go by reference.
    for (const Slide& slide : slides) ASSERT_TRUE(writer.add(slide, &slide == &slides.back()));
    ASSERT_TRUE(writer.finish());
    source_ = media::openFileSource(path_);
    movie_ = std::move(*media::Movie::open(*source_));
  }

  media::Picture frameAt(double seconds) { return *movie_->frameAt(seconds); }

  // The caption has its own strip below the picture, so it starts at row 80, the height set in the
  // constructor.
  std::vector<uint8_t> captionAt(double seconds) {
    const media::Picture frame = frameAt(seconds);
    return {frame.row(80), frame.row(frame.size.height)};
  }

  // Asks a program other than the media layer. The answer has the width on one line and the length
  // in seconds on the next, such as "120\n11.000000\n".
  std::string probe() {
    const std::string report = folder_ / "report";
    runTool({"ffprobe", "-v", "error", "-show_entries", "stream=width:format=duration", "-of", "csv=p=0", "-o", report,
             path_});
    return {std::istreambuf_iterator<char>(std::ifstream(report).rdbuf()), {}};
  }

  void openWindowOn(const TestCatalog& catalog) {
    // The window opens the same file itself, so the test's own hold on it ends first.
    catalog->closeCatalog();
    window_ = new CCollectionWindow(&program_.application);
    CRefPtr<CMultiCatalogCollection> collection;
    ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
    ASSERT_TRUE(collection->addCatalogCollection(shell::openCatalogFile(catalog.path())));
    ASSERT_TRUE(window_->OpenCollection(collection, nullptr));
  }

  void openWindowOn(const TestCatalog& catalog, const std::vector<std::string>& colors) {
    ASSERT_NO_FATAL_FAILURE(openWindowOn(catalog));
    for (const std::string& color : colors) {
      runTool({"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i", "color=" + color + ":300x200", "-frames", "1",
               folder_ / (color + ".png")});
      window_->CatalogPaths({folder_ / (color + ".png")});
    }
    // Cataloging goes on while events run, and the records can be found only when it is over.
    ASSERT_TRUE(program_.runUntil([&] { return !window_->IsCataloging(); }));
    window_->GetCurrentRecordView()->FindRecords();
  }

  // The window is not gone when DoClose returns. Events run until the weak pointer has expired, so
  // what follows can rely on its end.
  void close(ZT_Window* window) {
    const auto alive = window->GetWeakPointer();
    window->DoClose();
    ASSERT_TRUE(program_.runUntil([&] { return alive.expired(); }));
  }

  const CCollectionData& data() const { return *window_->GetCurrentRecordView()->GetCollectionData(); }

  const StartedModel model_;
  TestProgram program_;
  const TempFolder folder_;
  const std::string path_ = folder_ / "show.mov";
  // Half the slide's width and height, while blue_ is five times as large. Both have its ratio of
  // 3 to 2, so with kFit they leave no background.
  const gui::Image red_{{60, 40}, kRed};
  const gui::Image blue_{{600, 400}, kBlue};
  CSlideShowPrefs prefs_;
  // Declared before movie_, which is opened on it and so must be destroyed first.
  std::unique_ptr<media::ByteSource> source_;
  std::unique_ptr<media::Movie> movie_;
  CCollectionWindow* window_ = nullptr;
};

// Two slides of 5 seconds and a transition of 1 second make 11. The first picture is whole until
// 5, the second from 6, and the frame at 5.5 must differ from both.
TEST_F(SlideShowTest, TwoSlidesLastElevenSecondsWithEveryTransition) {
  prefs_.settings.transitions = Transitions::kCustom;
  for (const Effect& effect : effects()) {
    SCOPED_TRACE(&effect - effects().data());
    prefs_.effectSettings = effect.code;
    ASSERT_NO_FATAL_FAILURE(write({{red_}, {blue_}}));
    EXPECT_EQ(colorAt(frameAt(4.99), 0, 0), kRed);
    EXPECT_EQ(colorAt(frameAt(6.01), 0, 0), kBlue);
    EXPECT_NE(frameAt(5.5).pixels, frameAt(0).pixels);
    EXPECT_NE(frameAt(5.5).pixels, frameAt(10).pixels);
  }
  EXPECT_EQ(probe(), "120\n11.000000\n");
  // A single slide has nothing to change to, so no second is added.
  ASSERT_NO_FATAL_FAILURE(write({{red_}}));
  EXPECT_EQ(probe(), "120\n5.000000\n");
}

TEST_F(SlideShowTest, ACancelCutsTheSlideAtHandShort) {
  prefs_.settings.transitions = Transitions::kRandom;
  int frames = 0;
  // The fifth call answers false. The calls after it still succeed, since a cancel is no failure,
  // but the second slide is left short and the movie ends within its sixth second.
  SlideShowWriter writer(prefs_, false, [&] { return ++frames < 5; });
  ASSERT_TRUE(writer.begin(path_, false) && writer.add({red_}, false) && writer.add({blue_}, true) && writer.finish());
  EXPECT_LT(frames, 10);
  EXPECT_THAT(probe(), testing::StartsWith("120\n5."));
}

TEST_F(SlideShowTest, ShrinkingCentresASmallPictureAtItsOwnSize) {
  prefs_.settings.scaling = Scaling::kShrink;
  ASSERT_NO_FATAL_FAILURE(write({{red_}, {gui::Image({100, 200}, kBlue)}}));
  // A picture of 60 by 40 leaves 30 at the left and 20 above on a slide of 120 by 80, so this is
  // its first pixel.
  EXPECT_EQ(colorAt(frameAt(0), 30, 20), kRed);
  EXPECT_EQ(colorAt(frameAt(0), 29, 20), kBackground);
  EXPECT_EQ(colorAt(frameAt(0), 30, 19), kBackground);
  // 100 by 200 is shrunk to 40 by 80, which leaves 40 at each side. Without a transition the
  // second slide runs from 5 to 10.
  EXPECT_EQ(colorAt(frameAt(6), 40, 0), kBlue);
  EXPECT_EQ(colorAt(frameAt(6), 39, 0), kBackground);
}

TEST_F(SlideShowTest, CaptionsChangeInMidTransitionAndScroll) {
  prefs_.settings.transitions = Transitions::kRandom;
  ASSERT_NO_FATAL_FAILURE(write({{red_, "One"}, {blue_, "Two"}}, true));
  const auto first = captionAt(0);
  // The transition runs from 5 to 6, and the caption changes at its middle, 5.5.
  EXPECT_EQ(captionAt(5.48), first);
  EXPECT_NE(captionAt(5.52), first);
  EXPECT_EQ(captionAt(5.52), captionAt(10));

  prefs_.settings.captionFlags |= kScrollIn | kScrollSideways;
  ASSERT_NO_FATAL_FAILURE(write({{red_, "One"}}, true));
  // At the start the text is still outside the strip. The background is grey, so its red value
  // serves for each byte.
  EXPECT_EQ(captionAt(0), std::vector<uint8_t>(first.size(), kBackground.red));
  // By now the text has come to rest where a caption that does not move stands.
  EXPECT_EQ(captionAt(2), first);

  prefs_.settings.movieSize = MovieSize::kScreen;
  prefs_.settings.captionFlags = 0;
  ASSERT_NO_FATAL_FAILURE(write({{red_, "One"}}, true));
  // In the size of the screen the caption strip is part of the height, not added to it.
  EXPECT_EQ(movie_->info().size.height, static_cast<uint32_t>(gui::mainScreenSize().height));
}

// The width is the distance between the first and last columns that have a pixel other than the
// background, looked for below the picture only.
TEST_F(SlideShowTest, CaptionStylesChangeTheWidthOfTheText) {
  const auto widthIn = [&](uint8_t style) {
    prefs_.settings.fontStyle = style;
    write({{red_, "HHHHH"}}, true);
    const media::Picture frame = frameAt(0);
    std::set<uint32_t> inked;
    for (uint32_t y = 80; y < frame.size.height; ++y) {
      for (uint32_t x = 0; x < frame.size.width; ++x) {
        if (colorAt(frame, x, y) != kBackground) inked.insert(x);
      }
    }
    return inked.empty() ? 0 : *inked.rbegin() - *inked.begin();
  };
  const uint32_t plain = widthIn(0);
  // The outline adds one pixel at each end. The other two styles scale the text to four fifths and
  // five quarters, with 3 pixels left for rounding.
  EXPECT_EQ(widthIn(kOutline), plain + 2);
  EXPECT_NEAR(widthIn(kCondensed), plain * 0.8, 3);
  EXPECT_NEAR(widthIn(kExtended), plain * 1.25, 3);
}

TEST_F(SlideShowTest, ALongSoundLengthensItsSlideAndIsMixedWithRepeatedMusic) {
  prefs_.soundFilePath = folder_ / "music.wav";
  // Music of 0.7 seconds has to be repeated to fill the movie. Its steady level of 0.125 is 4096
  // in 16 bits, as 0.125 * 32768 = 4096.
  runTool({"ffmpeg", "-nostdin", "-v", "error", "-f", "lavfi", "-i", "aevalsrc=0.125|0.125:s=48000:d=0.7",
           folder_ / "music.wav"});
  prefs_.settings.useSoundFile = true;
  prefs_.settings.seconds = 1;
  // The sound lasts 2 seconds and so outlasts the 1 second that is set; with the second slide that
  // makes 3.
  ASSERT_NO_FATAL_FAILURE(write({{red_, {}, std::vector<int16_t>(2 * kSamplesPerSecond, 1000)}, {blue_}}));
  EXPECT_DOUBLE_EQ(movie_->info().duration, 3);

  // Room for one second more than expected, so a track that is too long shows in the comparison.
  std::vector<int16_t> samples(4 * kSamplesPerSecond);
  samples.resize((*media::SoundReader::open(*source_))->read(samples));
  // Music and sound are added, 5096 for two seconds, and then the music goes on alone.
  std::vector<int16_t> expected(2 * kSamplesPerSecond, 4096 + 1000);
  expected.resize(3 * kSamplesPerSecond, 4096);
  EXPECT_TRUE(samples == expected);

  const ErrorKeeper keep;
  prefs_.soundFilePath = folder_.write("notes.mp3", "no music");
  // A file without sound is noticed in begin, before any slide is added.
  EXPECT_FALSE(SlideShowWriter(prefs_, false).begin(path_, false));
  EXPECT_TRUE(isPendingError(ShowError::kNoSoundTrack));
  uerResetError_func();
}

TEST_F(SlideShowTest, ReadsTheSoundOfARecord) {
  // One second of 8-bit sound in one channel, at 22050 values a second.
  const std::vector<uint8_t> stored(22050, 0xA0);
  Pack value = Pack::record();
  value.putLong("COMP"_fcc, sound_compression::kRaw);
  // The rate is a fixed-point number with its whole part in the upper 16 bits.
  value.putLong("RATE"_fcc, 22050 << 16);
  value.putLong("SIZE"_fcc, 8);
  value.putLong("CHAN"_fcc, 1);
  value.putLong("MSEC"_fcc, 1000);
  value.putBytes("DATA"_fcc, stored);
  const auto samples = samplesOfSoundField(value.bytes());
  ASSERT_TRUE(samples);
  // The sound is converted to the rate and channels of the media layer, which may leave the length
  // a little off.
  EXPECT_NEAR(static_cast<double>(samples->size()), kSamplesPerSecond, 100);
  // 0xA0 is 160, which is 32 above the middle of 128, and 32 * 256 = 8192 in 16 bits.
  EXPECT_GT(samples->at(1000), 4000);
  // The same bytes without their record around them are no sound field.
  EXPECT_FALSE(samplesOfSoundField(stored));
}

TEST_F(SlideShowTest, TheDialogsChangeAndSaveTheSettings) {
  using Item = CSlideShowProperties::Item;
  using TextItem = CSlideShowTextProperties::Item;
  const TestCatalog catalog;
  ASSERT_NO_FATAL_FAILURE(openWindowOn(catalog));
  // One byte short of Settings, so Load must leave the defaults, such as the 5 seconds expected
  // below.
  const std::vector<uint8_t> tooShort(sizeof(Settings) - 1, 1);
  CPrefs().setPrefBinary("SlideShowPrefs", tooShort.data(), static_cast<uint32_t>(tooShort.size()));
  prefs_.Load();
  // The open catalog lacks this field, so the popup shows none. OK must still keep the field and
  // its use.
  constexpr GUID kFieldOfAnotherCatalog{0x5C1D3F20, 0x7A4B, 0x4E6C, {1, 2, 3, 4, 5, 6, 7, 8}};
  prefs_.settings.soundField = kFieldOfAnotherCatalog;
  const int16_t missingFont = fontNumberOf(u"A font of another computer");
  prefs_.settings.fontNumber = missingFont;
  {
    const WhenDialogShows user([](CUI_Dialog& dialog) {
      // Each pick switches a style over: 2 goes on and off again, 3 stays on, and only kItalic is
      // left.
      for (const int16_t style : {2, 3, 2})
        dialog.GetItemPane<ZT_ComboPopupMenu>(TextItem::kStyle)->SetControlVal(style);
      dialog.SetCheckValue(TextItem::kMoveIn, kCheckOn);
      clickItem(dialog, kDialogOK);
    });
    ASSERT_EQ(CSlideShowTextProperties(window_, prefs_.settings).DoModalDialog(), kDialogOK);
  }
  // Filled while the settings dialog is already open, and declared out here so that it lasts until
  // the effect dialog has come.
  std::optional<WhenDialogShows> effectUser;
  const WhenDialogShows user([&](CUI_Dialog& dialog) {
    // An empty number is not taken over, so 5 is expected in the end.
    dialog.SetItemText(Item::kSeconds, "");
    dialog.SetItemText(Item::kWidth, "800");
    clickItem(dialog, Item::kRandomTransitions);
    thenRun([&] {
      effectUser.emplace([&](CUI_Dialog& effect) {
        ASSERT_NE(&effect, &dialog);
        effect.EndDialog(kDialogCancel);
        dialog.EndDialog(kDialogOK);
      });
      // Sent by hand, the message makes the dialog open the choice of effects. That is cancelled,
      // so the random transitions chosen before must come back.
      dialog.SetRadioValue(Item::kCustomTransition, 1);
      ZT_Message choice(nullptr, kMessageType_Control, Item::kCustomTransition);
      dialog.ListenForMessage(choice);
    });
  });
  ASSERT_EQ(CSlideShowProperties(window_, data(), prefs_).DoModalDialog(), kDialogOK);

  CSlideShowPrefs saved;
  saved.Load();
  EXPECT_EQ(saved.settings.seconds, 5);
  EXPECT_EQ(saved.settings.width, 800);
  EXPECT_EQ(saved.settings.transitions, Transitions::kRandom);
  EXPECT_EQ(saved.settings.captionField, record_field_uid::kRecordName);
  EXPECT_TRUE(saved.settings.useCaption);
  EXPECT_EQ(saved.settings.soundField, kFieldOfAnotherCatalog);
  EXPECT_TRUE(saved.settings.useSoundField);
  EXPECT_EQ(saved.settings.fontNumber, missingFont);
  EXPECT_EQ(saved.settings.fontStyle, kItalic);
  // The default flags are 0x2000 + 0x8 + 0x4 + 0x2 = 0x200E, and moving in adds 0x20.
  EXPECT_EQ(saved.settings.captionFlags, 0x202Eu);
  close(window_);
}

TEST_F(SlideShowTest, ShowsTheSelectedRecordsAndOutlivesTheirWindow) {
  const TestCatalog catalog;
  ASSERT_NO_FATAL_FAILURE(openWindowOn(catalog, {"blue", "red"}));
  // Without records there is no show, whatever the settings are.
  EXPECT_FALSE(BuildSlideShowMovie(prefs_, "Nothing", data(), {}));

  // Its thumbnail stands in for a missing asset.
  ASSERT_TRUE(platform::removeFile(folder_ / "red.png"));
  window_->DoMenuCommand(kCmd_SelectAll);
  auto show = BuildSlideShowMovie(prefs_, "A/B", data(), data().GetSelectedRecords());
  ASSERT_TRUE(show);
  // The slash cannot be part of a file name and is replaced.
  EXPECT_EQ(show->fileName, "A_B.mov");
  // Two records of 5 seconds each, with no transition between them.
  EXPECT_DOUBLE_EQ(show->movie->info().duration, 10);
  // Limits instead of exact values, since one of the pictures comes from a thumbnail.
  EXPECT_GT(colorAt(*show->movie->frameAt(1), 60, 40).blue, 240);
  EXPECT_GT(colorAt(*show->movie->frameAt(6), 60, 40).red, 240);
  // Copied, because the path is needed after the show and its folder are gone.
  const std::string temporary = show->path();
  show.reset();
  EXPECT_FALSE(media::openFileSource(temporary));

  window_->SetWindowState(gui::WindowState::kMaximized);
  auto* view = new CSlideShowView(*window_, window_->GetSelectedRecords());
  ASSERT_TRUE(view->BuildAndShow(prefs_));
  close(view);
  // Closing the show must leave the collection window in the state it had before.
  EXPECT_TRUE(window_->IsWindowMaximized());

  view = new CSlideShowView(*window_, window_->GetSelectedRecords());
  ASSERT_TRUE(view->BuildAndShow(prefs_));
  // Another show would lack what has been typed meanwhile.
  window_->Select();
  window_->GetPlatformWindow()->activateWindow();
  const CInfoView& panel = *CInfoView::ViewsOf(*window_).front();
  CInfoContents& information = panel.GetContents();
  // The panel must show both records and have loaded them before a row can be looked up and typed
  // into.
  ASSERT_TRUE(program_.runUntil([&] { return panel.GetShownItems().ids().size() == 2 && !information.IsLoading(); }));
  information.FocusRow(*information.FindRow(record_field_uid::kCaption));
  typeText(u"a");
  settleEvents();
  ASSERT_TRUE(information.IsModified());
  {
    constexpr int32_t kCancel = 2;
    bool isAsked = false;
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      // A dialog other than the settings must come first, as the typed text is not stored yet.
      // Should the settings come instead, they are closed so that the test can go on and fail.
      isAsked = !dynamic_cast<CSlideShowProperties*>(&dialog);
      isAsked ? clickItem(dialog, kCancel) : dialog.EndDialog(kDialogCancel);
    });
    view->DoMenuCommand(kCmd_SlideShowSettings);
    EXPECT_TRUE(isAsked);
  }
  // Ends the edit, so the next command can go straight to the settings.
  EXPECT_TRUE(information.TakeEdits());
  // Other settings do not change what is shown.
  window_->GetCurrentRecordView()->GetRecordList()->SelectRecords(std::array{data().GetRecordAt(0).value()});
  {
    const WhenDialogShows user([&](CUI_Dialog& dialog) {
      dialog.SetItemText(CSlideShowProperties::Item::kSeconds, "4");
      dialog.EndDialog(kDialogOK);
    });
    view->DoMenuCommand(kCmd_SlideShowSettings);
  }
  // All shows of a catalog have its name.
  const std::string name = window_->GetCollectionTitle().toUtf8();
  // The answer is set up before the command, which opens the dialog.
  answerFileDialog(folder_ / (name + ".mov"));
  view->DoMenuCommand(kCmd_SaveSlideShow);
  std::string proposed;
  declineFileDialog(&proposed);
  view->DoMenuCommand(kCmd_SaveSlideShow);
  // The first save has taken the plain name in that folder, so the next proposal gets a number.
  EXPECT_EQ(proposed, name + " 2.mov");

  // From here on the show has to do without the collection window it came from, both for the
  // settings and for saving.
  close(window_);
  view->DoMenuCommand(kCmd_SlideShowSettings);
  // Saving must replace a file that is already there.
  folder_.write("show.mov", "an older file");
  EXPECT_TRUE(view->SaveMovie(path_));
  // Two slides of 4 seconds: the new time was used, and both records are still in the show.
  EXPECT_EQ(probe(), "120\n8.000000\n");
  close(view);
}

/// A program of its own. It leaves the path of the attachment in the file.
class MailingProgram final : public SlideShowTest {
 public:
  explicit MailingProgram(std::string note) : note_(std::move(note)) {}

  void TestBody() override {
    // The loop leaves the last argument in the variable, and that is the path of the attachment.
    // It is written under another name and then moved, so the note is complete as soon as it
    // exists.
    const std::string script = "#!/bin/sh\nfor last; do :; done\nprintf %s \"$last\" > '" + note_ + ".new'\nmv '" +
                               note_ + ".new' '" + note_ + "'\n";
    std::filesystem::permissions(folder_.write("xdg-email", script), std::filesystem::perms::owner_all);
    // The folder goes in front, so the script is found before an installed program of that name.
    setenv("PATH", (folder_.path() + ':' + std::getenv("PATH")).c_str(), 1);
    const TestCatalog catalog;
    ASSERT_NO_FATAL_FAILURE(openWindowOn(catalog, {"red"}));
    window_->DoMenuCommand(kCmd_SelectAll);
    auto* view = new CSlideShowView(*window_, window_->GetSelectedRecords());
    ASSERT_TRUE(view->BuildAndShow(prefs_));
    view->DoMenuCommand(kCmd_MailSlideShow);
    // The note appears only when the script has run, so the views are not closed before that.
    ASSERT_TRUE(program_.runUntil([&] { return std::filesystem::exists(note_); }));
    close(view);
    close(window_);
  }

 private:
  const std::string note_;
};

// Runs the body directly, outside the list of tests, when the second process is started for this
// step.
const ProcessStep kMailShow("mailShow",
                            [](const StepArguments& arguments) { MailingProgram(arguments[0]).TestBody(); });

// When run returns, the other process has ended and its show is closed. The movie must still open,
// so the attachment cannot lie in the folder that goes with the show.
TEST(SlideShowMail, KeepsTheMovieWhenTheProgramEndsBeforeTheMessageIsSent) {
  const TempFolder folder;
  ASSERT_TRUE(kMailShow.run({folder / "note"}));
  const std::string movie = folder.read("note");
  EXPECT_TRUE(media::openFileSource(movie)) << movie;
}

}  // namespace
}  // namespace slideshow
