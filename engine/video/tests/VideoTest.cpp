/*
 * Tests the video and media players by the pixels they draw and the tones they sound. The film
 * "counting" carries its frame number both as a picture of bits and as a pitch, so that sight,
 * sound and GetFrame() can be compared. The fixture notes the players' events in told and moves
 * time by hand: Settle() lets background work finish while no time passes, and Pass() goes on in
 * steps of 20 ms with a Settle() before each, so that slow decoding does not change the results.
 */
#include "engine/assets/AssetReaders.h"
#include "engine/audio/tests/Ear.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "engine/files/File.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/video/MediaDisplay.h"
#include "engine/video/VideoPlayer.h"
#include "engine/video/tests/Films.h"
#include "tests/support/HttpServer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"

using namespace rt;
using namespace std::string_literals;
using test::ColorAt;
using test::GetFilm;

namespace {

using Lines = std::vector<std::string>;

class Video : public testing::Test {
 protected:
  Video() {
    SceneManager::Reset();
    GraphicsDevice::Get();
    Screen::Get().width = Screen::Get().height = 64;
    camera = Add<Camera>();
    // ColorAt() reads this magenta as M, so an expected M means that the film leaves the
    // background free there.
    camera->SetClearFlags(CameraClear::SolidColor);
    camera->SetBackgroundColor({1, 0, 1, 1});
  }
  ~Video() override { SceneManager::Reset(); }

  template <class T>
  static Ref<T> Add() {
    return New<SceneObject>("thing")->AddComponent<T>();
  }
  Ref<VideoPlayer> MakePlayer(const std::string& url) {
    auto player = Add<VideoPlayer>();
    player->playOnStart = false;
    player->SetUrl(url);
    player->targetCamera = camera;
    player->fit = VideoFit::Stretch;
    player->Prepared.Add([this](Ref<VideoPlayer>) { told.push_back("prepared"); });
    player->Started.Add([this](Ref<VideoPlayer>) { told.push_back("started"); });
    player->EndReached.Add([this](Ref<VideoPlayer>) { told.push_back("end"); });
    player->Failed.Add([this](Ref<VideoPlayer>, const std::string&) { told.push_back("failed"); });
    return player;
  }
  Ref<MediaDisplay> MakeDisplay() {
    auto display = Add<MediaDisplay>();
    display->GetTransform()->SetParent(Add<Canvas>()->GetTransform(), false);
    display->GetRectTransform()->SetSizeDelta({64, 64});
    display->player = Add<MediaPlayer>();
    display->player->Events.Add([this](Ref<MediaPlayer>, MediaEvent event) { told.push_back(EnumName(event)); });
    return display;
  }

  // Frames in which no time passes, until the workers have nothing left to do.
  void Settle() {
    // The count is looked at after the step, because a step may itself start new work.
    do {
      detail::WaitForPost(0.01);
      loop.Step(0);
    } while (OutsideWork::GetCount() > 0);
  }
  void Pass(double seconds) {
    // Rounding gives whole steps in spite of binary fractions: 0.52 s makes 26, and less than 0.01
    // s only settles.
    for (long steps = std::lround(seconds / 0.02); steps > 0; --steps) {
      Settle();
      loop.Step(0.02);
    }
    Settle();
  }
  static Image Look() { return GraphicsDevice::Get().ReadPixels(GraphicsDevice::Get().GetScreen()); }
  Lines Told() { return std::exchange(told, {}); }

  // The frame of "counting" whose tone is heard in the next 20 ms; -1 for silence.
  int HearFrame() {
    Settle();
    const test::Heard heard = test::Listen(loop, 0.02);
    int loudest = 0;
    // Frame 12 sounds at 400 + 1200 = 1600 Hz. The strongest of the 50 pitches wins, but a low
    // peak counts as silence whichever that is.
    for (int frame = 1; frame < 50; ++frame) {
      if (heard.At(400 + 100 * frame) > heard.At(400 + 100 * loudest)) loudest = frame;
    }
    return heard.Peak() < 0.05 ? -1 : loudest;
  }

  TestLoop loop;
  LogCapture log;
  Ref<Camera> camera;
  Lines told;
};

TEST_F(Video, ShowsAndSoundsTheFrameThatItNamesThroughEveryPass) {
  auto player = MakePlayer(GetFilm("counting"));
  player->loop = true;
  player->Play();
  // Two steps of 20 ms make a frame of 40 ms: step 101 is frame 0 of the second pass, at 0.02 s.
  // 220 steps are two full passes and a part of the third, hence two ends.
  for (int step = 0; step < 220; ++step) {
    Settle();
    const int frame = step / 2 % 50;
    ASSERT_EQ(player->GetFrame(), frame);
    ASSERT_NEAR(player->GetTime(), step % 100 * 0.02, 1e-3);
    ASSERT_EQ(test::ReadCounter(Look()), frame);
    ASSERT_EQ(HearFrame(), frame);
  }
  EXPECT_EQ(Told(), (Lines{"prepared", "started", "end", "end"}));
  EXPECT_EQ(player->GetFrameCount(), 50);
  EXPECT_DOUBLE_EQ(player->GetLength(), 2);
}

TEST_F(Video, PausesAndSeeksToAnyFrame) {
  auto player = MakePlayer(GetFilm("counting"));
  player->Prepare();
  Pass(0.1);
  EXPECT_TRUE(player->IsPrepared());
  EXPECT_EQ(HearFrame(), -1);
  EXPECT_EQ(Told(), Lines{"prepared"});

  // Far ahead, back, the next frame, the same again, a little further, and beyond either end.
  for (auto [asked, frame] : {std::pair{37, 37}, {11, 11}, {12, 12}, {12, 12}, {19, 19}, {-4, 0}, {999, 49}, {1, 1}}) {
    player->SetFrame(30);
    loop.Step(0);  // the second seek overtakes one that is under way
    player->SetFrame(asked);
    Pass(0.06);
    EXPECT_EQ(player->GetFrame(), frame);
    EXPECT_EQ(test::ReadCounter(Look()), frame);
    player->Play();
    EXPECT_EQ(HearFrame(), frame);
    player->Pause();
    EXPECT_EQ(HearFrame(), -1);
    EXPECT_EQ(Told(), Lines{"started"});
  }
  // 1.01 s at 25 frames a second is 25.25, which lies within frame 25.
  player->SetTime(1.01);
  Settle();
  EXPECT_EQ(player->GetFrame(), 25);
}

TEST_F(Video, ASilentFilmKeepsRealTimeAndEndsOnItsLastFrame) {
  auto player = MakePlayer(GetFilm("silent"));
  std::vector<int64_t> frames;
  player->sendsFrameReady = true;
  player->FrameReady.Add([&](Ref<VideoPlayer>, int64_t frame) { frames.push_back(frame); });
  // The film follows unscaled time, and moves on even when no camera draws it.
  Time::SetTimeScale(0);
  camera->SetEnabled(false);
  player->Play();
  // 24 frames last one second, so 0.52 s is 12.48 frames and frame 12 shows.
  Pass(0.52);
  EXPECT_EQ(player->GetFrame(), 12);
  Application::SetPaused(true);
  Pass(0.2);
  Application::SetPaused(false);
  EXPECT_EQ(player->GetFrame(), 12);
  camera->SetEnabled(true);
  // Now 1.12 s have been played, which is past the end. The last picture stays, and the time is
  // the full length, not the 23/24 s at which that picture began.
  Pass(0.6);
  EXPECT_FALSE(player->IsPlaying());
  EXPECT_EQ(test::ReadCounter(Look()), 23);
  EXPECT_EQ(frames.size(), 24);
  EXPECT_DOUBLE_EQ(player->GetTime(), 1);
  // Begins anew, and 0.1 s is 2.4 frames. The film is still open, so "prepared" is not told again.
  player->Play();
  Pass(0.1);
  EXPECT_EQ(player->GetFrame(), 2);
  EXPECT_EQ(Told(), (Lines{"prepared", "started", "end", "started"}));
}

TEST_F(Video, SoundWaitsForLatePicturesAndFollowsTheVolume) {
  auto player = MakePlayer(GetFilm("counting"));
  player->volume = 0.5f;
  player->Play();
  Settle();
  // One step of a second would cover 25 frames, but only 7 are decoded ahead. The film falls
  // behind instead of skipping, and the tone stays with its picture.
  loop.Step(1);
  Settle();
  const auto frame = int(player->GetFrame());
  EXPECT_LT(frame, 10);
  EXPECT_EQ(HearFrame(), frame);
  EXPECT_NEAR(test::Listen(loop, 0.01).At(400 + 100 * frame), 0.25, 0.03);
}

TEST_F(Video, FitsOnACamerasPlanesAndIntoATexture) {
  auto player = MakePlayer(GetFilm("counting"));
  player->Prepare();
  // The film is twice as wide as the screen: the place above it, its disc on the far left, and its middle.
  auto look = [&](const Image& image) {
    return std::string{ColorAt(image, 0.5f, 0.95f), ColorAt(image, 0.06f, 0.66f), ColorAt(image, 0.5f, 0.6f)};
  };
  // Fitted to the width, the film takes the middle half of the screen's height, with background
  // above it. Fitted to the height, it fills the screen and loses its sides.
  for (auto [fit, seen] : {std::pair{VideoFit::Horizontally, "MYB"},
                           {VideoFit::Inside, "MYB"},
                           {VideoFit::Vertically, "BBB"},
                           {VideoFit::Outside, "BBB"}}) {
    player->fit = fit;
    Settle();
    EXPECT_EQ(look(Look()), seen) << EnumName(fit);
  }

  auto cube = Add<MeshRenderer>();
  cube->GetTransform()->SetPosition({0, 0, 3});
  cube->GetSceneObject()->AddComponent<MeshFilter>()->mesh = MakeCube();
  // With no texture set the cube is white. The film first lies behind it, then on the near plane
  // in front of it.
  cube->SetMaterial(New<Material>(Shader::Find("Unlit/Texture")));
  Settle();
  EXPECT_EQ(look(Look()), "BBW");
  player->output = VideoOutput::CameraNearPlane;
  Settle();
  EXPECT_EQ(look(Look()), "BBB");

  player->output = VideoOutput::RenderTexture;
  player->fit = VideoFit::Inside;
  player->targetTexture = New<RenderTexture>(64, 64);
  Settle();
  EXPECT_EQ(look(Look()), "MMW");
  EXPECT_EQ(look(GraphicsDevice::Get().ReadPixels(player->targetTexture)), "KYB");
}

TEST_F(Video, LetsGoWhenDisabledOrDestroyedByAListener) {
  auto player = MakePlayer(GetFilm("counting"));
  player->Play();
  Pass(0.2);
  const Ref<Texture> picture = player->GetTexture();
  player->SetEnabled(false);
  Pass(0.1);
  EXPECT_FALSE(picture);
  EXPECT_EQ(AudioOutput::GetVoiceCount(), 0);
  // It was playing, so it plays again by itself, but from the first frame and with both events
  // told anew.
  player->SetEnabled(true);
  EXPECT_EQ(HearFrame(), 0);
  EXPECT_EQ(Told(), (Lines{"prepared", "started", "prepared", "started"}));

  player->Stop();
  player->Prepared.Add([](Ref<VideoPlayer> self) { DestroyImmediate(self->GetSceneObject()); });
  // The test gives up its own reference, and the listener destroys the player while it is telling
  // its event. Nothing may start, sound or be logged after that.
  std::exchange(player, nullptr)->Play();
  EXPECT_EQ(HearFrame(), -1);
  EXPECT_EQ(Told(), Lines{"prepared"});
  EXPECT_EQ(log.Lines(), Lines{});
}

TEST_F(Video, GoesOnFromItsPlaceWhenItKeepsThat) {
  auto player = MakePlayer(GetFilm("counting"));
  player->keepsPlace = player->playOnStart = true;
  player->Play();
  Pass(0.5);
  for (const bool isPlaying : {true, false}) {
    if (!isPlaying) player->Pause();
    const int64_t frame = player->GetFrame();
    Told();
    // No frame runs between these switches, so the player is hidden again before it could reopen
    // the film.
    for (const bool isShown : {false, true, false, true}) player->GetSceneObject()->SetActive(isShown);
    EXPECT_TRUE(player->IsPrepared() && !player->GetTexture());
    Settle();
    EXPECT_EQ(std::pair(player->GetFrame(), player->IsPlaying()), std::pair(frame, isPlaying));
    EXPECT_EQ(test::ReadCounter(Look()), frame);
    EXPECT_EQ(Told(), isPlaying ? Lines{"started"} : Lines{});
  }

  player->Play();
  // More than is left, so the film ends. Shown again it is still on its last frame, yet Play()
  // begins at the start.
  Pass(player->GetLength());
  for (const bool isShown : {false, true}) player->GetSceneObject()->SetActive(isShown);
  Settle();
  EXPECT_EQ(player->GetFrame(), player->GetFrameCount() - 1);
  player->Play();
  Pass(0.5);
  EXPECT_NEAR(player->GetTime(), 0.5, 0.1);
}

TEST_F(Video, ComesFromAnywhere) {
  test::TempAppFolders app;
  const std::vector<uint8_t> bytes = File::ReadAllBytes(GetFilm("silent"));
  const std::string path = app.Write("data/a #1.mp4", std::string(bytes.begin(), bytes.end()));
  test::HttpServer server(app / "data");
  // A name in the data folder, a full path, a file address with # written as %23, a web address,
  // and none for the clip from memory. At 24 frames a second 0.14 s is 3.36 frames, so frame 3
  // shows.
  for (const std::string& url :
       {"a #1.mp4"s, path, "file://" + app / "data/a %231.mp4", server.GetUrl("/a #1.mp4"), ""s}) {
    auto player = MakePlayer(url);
    if (url.empty()) player->SetClip(Cast<VideoClip>(AssetReaders::Prepare("rt.VideoClip", bytes, "a").make(nullptr)));
    player->Play();
    Pass(0.14);
    EXPECT_EQ(test::ReadCounter(Look()), 3) << url;
    DestroyImmediate(player);
  }
}

TEST_F(Video, WhatIsNoFilmIsReported) {
  test::TempFolder folder;
  test::HttpServer server(folder.GetPath());
  const std::vector<uint8_t> bytes = File::ReadAllBytes(GetFilm("counting"));
  const std::string whole(bytes.begin(), bytes.end());
  // It names a real film that lies beside it, and must be refused rather than followed.
  const std::string playlist = "ffconcat version 1.0\nfile good.mp4\n";
  folder.Write("good.mp4", whole);
  for (const std::string& content :
       {""s, "<html>Log in</html>"s, playlist, whole.substr(0, 300), whole.substr(0, whole.size() - 500)}) {
    const std::string path = folder.Write("bad.mp4", content);
    EXPECT_FALSE(Add<MediaPlayer>()->OpenMedia(path, true));
    EXPECT_THROW(AssetReaders::Prepare("rt.VideoClip", File::ReadAllBytes(path), "a"), InvalidDataException);
    auto player = MakePlayer(path);
    player->Play();
    Settle();
    EXPECT_EQ(Told(), Lines{"failed"}) << content.size();
    EXPECT_FALSE(player->IsPlaying());
  }
  for (const std::string& url : {folder / "none.mp4", server.GetUrl("/none.mp4")}) {
    MakePlayer(url)->Play();
    Settle();
    EXPECT_EQ(Told(), Lines{"failed"});
    EXPECT_TRUE(log.Contains("Cannot play " + url));
  }

  // Damage anywhere ends in an error or in the film's end.
  camera->SetEnabled(false);
  // The place grows by a third each time, as in 40, 53, 70: the beginning is hit densely, and the
  // rest takes few runs.
  for (size_t at = 40; at < whole.size() - 32; at += at / 3) {
    auto player = MakePlayer(folder.Write("hurt.mp4", std::string(whole).replace(at, 32, 32, '\xee')));
    player->Play();
    // Allows 20 s for a film of 2 s, so one that never ends fails the check below.
    for (int step = 0; step < 100 && player->IsPlaying(); ++step, loop.Step(0.2)) Settle();
    EXPECT_FALSE(player->IsPlaying()) << at;
    DestroyImmediate(player);
  }
}

TEST_F(Video, AMediaPlayerShowsOnACanvas) {
  auto display = MakeDisplay();
  ASSERT_TRUE(display->player->OpenMedia(GetFilm("counting"), false));
  EXPECT_EQ(display->player->GetInfo().width, 128);
  // The top left, and the middle of the left edge.
  for (auto [mode, seen] : {std::pair{MediaScaleMode::ScaleToFit, "MY"},
                            {MediaScaleMode::ScaleAndCrop, "BB"},
                            {MediaScaleMode::StretchToFill, "YB"}}) {
    // Stretched, the disc is seen at 0.81. The fitted film starts at 0.25 and is half as high,
    // which puts the same spot at about 0.65.
    display->scaleMode = mode;
    Settle();
    EXPECT_EQ((std::string{ColorAt(Look(), 0.06f, 0.81f), ColorAt(Look(), 0.06f, 0.65f)}), seen) << EnumName(mode);
  }
  EXPECT_EQ(Told(), (Lines{"MetaDataReady", "FirstFrameReady"}));

  display->player->SetFrame(45);
  display->player->Play();
  // Two frames on from 45. Switched off and on, the player continues at 47 and tells no second
  // start.
  Pass(0.08);
  display->player->SetEnabled(false);
  EXPECT_EQ(HearFrame(), -1);
  display->player->SetEnabled(true);
  EXPECT_EQ(HearFrame(), 47);
  Pass(0.2);
  EXPECT_EQ(test::ReadCounter(Look()), 49);
  EXPECT_EQ(Told(), (Lines{"Started", "FinishedPlaying"}));
  display->player->CloseMedia();
  Settle();
  EXPECT_EQ(ColorAt(Look(), 0.5f, 0.5f), 'M');
}

TEST_F(Video, PackedAlphaLetsTheBackgroundThrough) {
  auto display = MakeDisplay();
  display->SetMaterial(New<Material>(Shader::Find(MediaDisplay::kPackedAlphaShader)));
  display->player->alphaPacking = AlphaPacking::LeftRight;
  display->player->mediaPath = GetFilm("ghost");
  Pass(0.04);
  const Image seen = Look();
  EXPECT_EQ((std::string{ColorAt(seen, 0.1f, 0.5f), ColorAt(seen, 0.5f, 0.5f), ColorAt(seen, 0.5f, 0.9f)}), "MRM");
  // Row 32, column 56. Green at half opacity over magenta gives about 128 in each channel, from 0
  // and 255 in equal parts.
  const Color32 half = seen.pixels[32 * 64 + 56];
  for (int value : {half.r, half.g, half.b}) EXPECT_NEAR(value, 128, 8);
  EXPECT_GT(test::Listen(loop, 0.05).Peak(), 0.05);
}

// A phone writes upright films lying down, and how to turn them.
TEST_F(Video, AFilmThatWasTakenUprightIsUpright) {
  std::vector<uint8_t> bytes = File::ReadAllBytes(GetFilm("counting"));  // 128 x 64
  const std::string text(bytes.begin(), bytes.end());
  for (size_t at = text.find("tkhd"); at != text.npos; at = text.find("tkhd", at + 4)) {
    // The tag and the fields after it take 44 bytes. The width follows the matrix's 36 bytes, and
    // byte 37 is the low byte of its whole part, 128 for this film.
    const size_t matrix = at + 44;
    if (bytes[matrix + 37] == 0) continue;  // a track without a width is no picture
    // In 16.16 fixed point 0x10000 is 1 and 0xffff0000 is -1, which makes a quarter turn. The
    // bytes are written highest first.
    const uint32_t turned[9] = {0, 0x10000, 0, 0xffff0000, 0, 0, 0, 0, 0x40000000};
    for (int i = 0; i < 36; ++i) bytes[matrix + i] = uint8_t(turned[i / 4] >> 8 * (3 - i % 4));
  }
  test::TempFolder folder;
  File::WriteAllBytes(folder / "upright.mp4", bytes);
  const auto player = Add<MediaPlayer>();
  ASSERT_TRUE(player->OpenMedia(folder / "upright.mp4", false));
  EXPECT_EQ(player->GetInfo().width, 64);
  EXPECT_EQ(player->GetInfo().height, 128);
}

}  // namespace
