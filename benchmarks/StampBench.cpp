/*
 * Times stamping on three kinds of painting: a colouring picture, a draw mask and a painting
 * board. Each benchmark sets up its painting at the size given by the argument, then hands Measure
 * a texture to read back and a callback that draws one stamp. Measure runs the same rounds for
 * each of them and reports an error if no paint arrives.
 */
#include <benchmark/benchmark.h>

#include "benchmarks/Comparisons.h"
#include "engine/graphics/GraphicsDevice.h"
#include "play/drawmask/DrawMask.h"
#include "play/paint/CoverPaintManagers.h"
#include "play/painting-board/PaintingBoard.h"

// A stamp of 32 x 32 pixels on a painting of 256 and of 2048 pixels a side: the larger may cost twice as much. Each
// round makes a row of 16 stamps and waits until the device has drawn them.
namespace {

namespace Painting = ::App::Main::TinyModule::Painting;
using ::Kestrum::Nimbo::Paint::PaintBase;

constexpr int kStamps = 16;

rt::Ref<rt::Texture> MakeBrush() { return PaintBase::GetMiniTexture(rt::Color::White(), 32); }

// `draw` hears whether the stamp is the round's last.
void Measure(benchmark::State& state, const rt::Ref<rt::RenderTexture>& target,
             const std::function<void(rt::Vector2 pixel, bool isLast)>& draw) {
  const auto round = [&] {
    // The points lie at x 28 to 208 and y 100, inside even the smaller painting. The seventh has x
    // 16 + 12 * 7 = 100, so it falls on the very pixel that is read back below.
    for (int i = 1; i <= kStamps; ++i) draw({16 + 12 * float(i), 100}, i == kStamps);
    if (rt::GraphicsDevice::Get().ReadPixels(target, {100, 100, 1, 1}).pixels[0].r == 0)
      state.SkipWithError("no paint");
  };
  // One round goes unmeasured, so that work done just once does not count.
  round();
  for (auto _ : state) round();
  state.SetItemsProcessed(state.iterations() * kStamps);
}

void StampColouring(benchmark::State& state) {
  const auto painter = ::Kestrum::Nimbo::Paint::NoAlphaCoverPaintManager::GetInstance();
  painter->Init("", MakeBrush(), MakeBrush(), nullptr, 1, nullptr, int(state.range(0)));
  Measure(state, painter->GetProgressTexture(),
          [&](rt::Vector2 pixel, bool) { painter->PaintingByUV(pixel / float(state.range(0)), true, false); });
  // The painter is a shared instance, so it is given up here before the next run calls Init,
  // perhaps with another size.
  painter->Destroy();
}

void StampMask(benchmark::State& state) {
  const auto mask =
      rt::New<::Kestrum::Nimbo::DrawMask::DrawMask>(int(state.range(0)), int(state.range(0)), 0, 1920, 1080);
  const auto brush = MakeBrush();
  mask->Init(rt::Shader::Find("Kestrum/DrawMask"));
  Measure(state, mask->GetInternalTexture(), [&](rt::Vector2 pixel, bool) { mask->Draw(brush, pixel, 32); });
}

// A board that draws without the rest of a frame.
struct Board : Painting::UIPaintingBoard {
  RT_LOCAL_OBJECT(Board, Painting::UIPaintingBoard)
  using UIPaintingBoard::OnFrame;
};

void StampBoard(benchmark::State& state) {
  const auto brush = rt::DataAsset::Create<Painting::PaintingBrushConfig>();
  brush->SetWidth(32);
  brush->SetHeight(32);
  brush->Brushes = {{{0, 0, 32, 32}, MakeBrush()}};
  brush->Initialize();
  const auto painter = rt::DataAsset::Create<Painting::PainterConfig>();
  painter->Brushes = {brush};
  painter->ForcePaintEnd = true;
  painter->PaintMaterial = rt::New<rt::Material>(rt::Shader::Find("TinyModule/Painting/Stamp"));
  const auto config = rt::DataAsset::Create<Painting::BoardConfig>();
  config->Painters = {painter};
  const auto board = rt::New<Board>();
  board->SetWidth(int(state.range(0)));
  board->SetHeight(int(state.range(0)));
  board->SetBoardMaterial(rt::New<rt::Material>(rt::Shader::Find("TinyModule/Painting/Board")));
  board->ResetBoards({config});
  Measure(state, board->GetStable(0), [&](rt::Vector2 pixel, bool isLast) {
    board->EndPainting(pixel);
    // No main loop runs here, so the board's frame step is called by hand: once for the 16 stamps,
    // and before Measure reads the pixel.
    if (isLast) board->OnFrame();
  });
}

// Process CPU time includes the work of the process's other threads, which the calling thread's
// own time would miss.
BENCHMARK(StampColouring)->Arg(256)->Arg(2048)->MeasureProcessCPUTime();
BENCHMARK(StampMask)->Arg(256)->Arg(2048)->MeasureProcessCPUTime();
BENCHMARK(StampBoard)->Arg(256)->Arg(2048)->MeasureProcessCPUTime();

const Comparisons comparisons{
    {"a stamp on a large colouring picture", "StampColouring/2048", "on a small one", "StampColouring/256", 2},
    {"a stamp on a large mask", "StampMask/2048", "on a small one", "StampMask/256", 2},
    {"a stamp on a large painting board", "StampBoard/2048", "on a small one", "StampBoard/256", 2},
};

}  // namespace
