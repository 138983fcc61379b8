/*
 * Measures the CPU time of showing one picture of a film, once with FFmpeg and the graphics device
 * directly and once with a VideoPlayer run by the main loop. Both first show 40 pictures that are
 * not timed, then the 60 timed ones, and go back to the start when the film ends. After each
 * picture both read one pixel of the screen, so that the drawing is finished and counted.
 */
#include <benchmark/benchmark.h>

#include <filesystem>

#include "benchmarks/Comparisons.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"
#include "engine/video/VideoPlayer.h"
#include "engine/video/codec/Handles.h"

// One frame of a looping film of 1280 x 720, from its file to the screen: the main loop with a player, which also plays
// the sound, against decoding and drawing the pictures alone. CPU time is that of all threads.
namespace {

using rt::codec::Check;
using rt::codec::Handle;
constexpr int kWidth = 1280, kHeight = 720;
constexpr int kFirstFrames = 40;  // those in which the memory of all pictures that are decoded ahead is new
constexpr int kFrames = 60;       // of the film: some pictures take longer, and both show them all

std::string GetFilm() {
  // Goes by the program's place and not by the working folder: /work/build/bench leads to
  // /work/films/meadow.mp4.
  return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "films/meadow.mp4";
}

void ShowFilmWithFFmpeg(benchmark::State& state) {
  AVFormatContext* opened = nullptr;
  Check(avformat_open_input(&opened, GetFilm().c_str(), nullptr, nullptr));
  // FFmpeg fills in a plain pointer, which the handle owns from here on. Handles are released in
  // reverse order, so the file is closed after the codec.
  const Handle<AVFormatContext> file(opened);
  const AVCodec* decoder = nullptr;
  const int track = Check(av_find_best_stream(opened, AVMEDIA_TYPE_VIDEO, -1, -1, &decoder, 0));
  const Handle<AVCodecContext> codec(avcodec_alloc_context3(decoder));
  Check(avcodec_parameters_to_context(codec.get(), file->streams[track]->codecpar));
  Check(avcodec_open2(codec.get(), decoder, nullptr));
  // Source and target have the same size, so only the pixel format is converted, from planar YUV
  // to RGBA.
  const Handle<SwsContext> scaler(sws_getContext(kWidth, kHeight, AV_PIX_FMT_YUV420P, kWidth, kHeight, AV_PIX_FMT_RGBA,
                                                 SWS_BILINEAR, nullptr, nullptr, nullptr));
  const Handle<AVPacket> packet(av_packet_alloc());
  const Handle<AVFrame> frame(av_frame_alloc());
  std::vector<uint8_t> pixels(kWidth * kHeight * 4);

  auto& device = rt::GraphicsDevice::Get();
  device.SetScreenSize(kWidth, kHeight);
  const auto texture = rt::New<rt::Texture2D>(kWidth, kHeight);
  texture->SetWrapMode(rt::WrapMode::Clamp);
  const auto commands = rt::New<rt::CommandBuffer>();
  // Recorded once and executed for each picture; only the texture's content changes.
  commands->Blit(texture, device.GetScreen());
  auto showNext = [&] {
    // A negative result usually means that the decoder needs more input. One packet need not yield
    // a picture, so packets are sent until one comes out.
    while (avcodec_receive_frame(codec.get(), frame.get()) < 0) {
      // At the end of the film reading fails and leaves the packet empty, so after the jump back
      // nothing is sent until the next turn. Packets of other tracks, like the sound, are dropped.
      if (av_read_frame(opened, packet.get()) < 0) Check(av_seek_frame(opened, track, 0, AVSEEK_FLAG_BACKWARD));
      if (packet->data && packet->stream_index == track) Check(avcodec_send_packet(codec.get(), packet.get()));
      av_packet_unref(packet.get());
    }
    // Taken anew for each picture, because SwapRawData below exchanges the buffer behind pixels.
    uint8_t* const target[4] = {pixels.data()};
    const int step[4] = {kWidth * 4};
    sws_scale(scaler.get(), frame->data, frame->linesize, 0, kHeight, target, step);
    texture->SwapRawData(pixels);
    device.Execute(*commands);
    device.ReadPixels(device.GetScreen(), {0, 0, 1, 1});
  };
  for (int i = 0; i < kFirstFrames; ++i) showNext();
  for (auto _ : state) showNext();
}
BENCHMARK(ShowFilmWithFFmpeg)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(kFrames);

void ShowFilmWithAPlayer(benchmark::State& state) {
  rt::Time::UseManualClock(true);
  rt::MainLoop::Reset();
  auto& device = rt::GraphicsDevice::Get();
  // A copy, from which the size is restored at the end.
  const rt::Screen before = rt::Screen::Get();
  rt::Screen::Get().width = kWidth;
  rt::Screen::Get().height = kHeight;
  const auto player = rt::New<rt::SceneObject>("film")->AddComponent<rt::VideoPlayer>();
  player->targetCamera = player->GetSceneObject()->AddComponent<rt::Camera>();
  player->loop = true;
  player->SetUrl(GetFilm());
  player->Play();
  auto showNext = [&] {
    // Runs frames until the picture's number changes. The test is for a different number and not a
    // larger one, as it falls back when the film loops. A player that stops also ends the wait,
    // and the check after the timed loop reports it.
    for (const int64_t shown = player->GetFrame(); player->GetFrame() == shown && player->IsPlaying();) {
      rt::detail::WaitForPost(1);
      // Film time advances by a thirtieth of a second per frame, however long the frame really
      // took.
      rt::Time::MoveManualClock(1.0 / 30);
      rt::MainLoop::RunFrame();
    }
    device.ReadPixels(device.GetScreen(), {0, 0, 1, 1});
  };
  for (int i = 0; i < kFirstFrames; ++i) showNext();
  for (auto _ : state) showNext();
  if (!player->IsPlaying()) state.SkipWithError("the film does not play");
  rt::SceneManager::Reset();
  // Work begun outside the main thread may still be under way after the scene is gone. Frames keep
  // running until none is left, and only then are screen, clock and main loop put back.
  while (rt::OutsideWork::GetCount() > 0) {
    rt::detail::WaitForPost(1);
    rt::MainLoop::RunFrame();
  }
  rt::Screen::Get() = before;
  rt::Time::UseManualClock(false);
  rt::MainLoop::Reset();
}
// The time of the whole process is taken, as otherwise only the main thread's share would count.
BENCHMARK(ShowFilmWithAPlayer)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(kFrames);

const Comparisons comparisons{
    {"a film's frame shown", "ShowFilmWithAPlayer", "FFmpeg and the device alone", "ShowFilmWithFFmpeg", 1.2},
};

}  // namespace
