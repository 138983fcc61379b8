/*
 * Samples the Bezier easing between neighbouring keys into a CurveMap, either at once or by way of
 * a queue. Generate appends to the queue of a worker in the scene; its OnFrame takes items from
 * the front and hands them to DoGenerate, which calls back with the curves. The static calls reach
 * the worker through _instance, which ClearEverything empties before it destroys the worker.
 */
#include "scene-tools/simple-animation/SimpleAnimationCurveGen.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"

namespace Kestrum::Nimbo::SimpleAnim {

RT_CLASS(SimpleAnimationCurveGenScript, RT_BASES(rt::Behaviour));

namespace {

// Over an hour at the usual rate. Without a limit, one damaged number would ask for gigabytes.
constexpr int64_t kLongestEasing = 100'000;

rt::Ref<SimpleAnimationCurveGenScript> _instance;
const rt::StateReset reset(rt::Until::ProcessEnds, &SimpleAnimationCurveGenScript::ClearEverything);
const rt::StateReset gameReset([] { SimpleAnimationCurveGen::MaxConcurrentGens = -1; });

CurveMap MakeCurves(const SimpleAnimationData& data) {
  CurveMap curves;
  for (const SimpleAnimationFrameList& track : data.frames) {
    if (curves.contains(track.propName))
      throw rt::ArgumentException("An animation has two tracks for " + rt::EnumName(track.propName) + ".");
    auto& easings = curves[track.propName];
    for (size_t i = 1; i < track.Items.size(); ++i) {
      const SimpleAnimationFrame& from = track.Items[i - 1];
      EasingSamples samples = SimpleAnimationCurveGen::GeneratePartial(from, track.Items[i]);
      // A pair whose later key does not come after the earlier one has no samples and leaves no
      // entry. Keys at 0, 0 and 5 therefore pass with one easing, while 0, 6, 0, 6 throw, since
      // two easings would begin at frame 0.
      if (!samples.empty() && !easings.emplace(from.frameIndex, std::move(samples)).second)
        throw rt::ArgumentException("A track has two keys at frame " + std::to_string(from.frameIndex) + ".");
    }
  }
  return curves;
}

}  // namespace

int SimpleAnimationCurveGen::MaxConcurrentGens = -1;

void SimpleAnimationCurveGen::Generate(rt::Ref<SimpleAnimationData> data, Callback onComplete) {
  SimpleAnimationCurveGenScript::GetIns()->queue.push_back({std::move(data), std::move(onComplete)});
}

CurveMap SimpleAnimationCurveGen::QuickGen(rt::Ref<SimpleAnimationData> data) {
  if (_instance) {
    auto& queue = _instance->queue;
    const auto queued = std::ranges::find_if(queue, [&](const QueueItem& item) { return item.data == data; });
    if (queued != queue.end()) queue.erase(queued);
  }
  return MakeCurves(*data);
}

void SimpleAnimationCurveGen::DoGenerate(rt::Ref<SimpleAnimationData> data, const Callback& onComplete) {
  if (!onComplete) return;
  // What MakeCurves throws goes on to the caller; only a failure of the callback itself is held
  // back here.
  const CurveMap curves = MakeCurves(*data);
  rt::Guarded([&] { onComplete(curves); });
}

EasingSamples SimpleAnimationCurveGen::GeneratePartial(const SimpleAnimationFrame& a, const SimpleAnimationFrame& b) {
  // In 64 bits, because two int frames can lie further apart than an int can hold.
  const int64_t distance = int64_t(b.frameIndex) - a.frameIndex;
  if (distance > kLongestEasing)
    throw rt::ArgumentException("The key at frame " + std::to_string(b.frameIndex) + " is too far from the last.");
  const rt::Vector2 end{1, 1};
  EasingSamples samples;
  // The point for t = 0 is left out. With default handles and keys two frames apart, count is 4,
  // the first sample (t = 0.25) is (0.296875, 0.15625) and the last is (1, 1).
  for (int64_t i = 1, count = 2 * distance; i <= count; ++i)
    samples.push_back(CalcBezier({}, a.curveHandleRight, end + b.curveHandleLeft, end, float(i) / float(count)).XY());
  return samples;
}

rt::Vector3 SimpleAnimationCurveGen::CalcBezier(rt::Vector2 a, rt::Vector2 b, rt::Vector2 c, rt::Vector2 d, float t) {
  return {CubicBezier(a.x, b.x, c.x, d.x, t), CubicBezier(a.y, b.y, c.y, d.y, t), 0};
}

float SimpleAnimationCurveGen::CubicBezier(float a, float b, float c, float d, float t) {
  const float s = 1 - t;
  return s * s * s * a + 3 * s * s * t * b + 3 * s * t * t * c + t * t * t * d;
}

void SimpleAnimationCurveGen::ClearCache() {
  if (_instance) _instance->queue.clear();
}

rt::Ref<SimpleAnimationCurveGenScript> SimpleAnimationCurveGenScript::GetIns() {
  if (!_instance) {
    const auto object = rt::New<rt::SceneObject>("__SimpleAnimationCurveGenScript__");
    rt::KeepForApp(object);
    _instance = object->AddComponent<SimpleAnimationCurveGenScript>();
  }
  return _instance;
}

bool SimpleAnimationCurveGenScript::GetHasInstance() { return bool(_instance); }

void SimpleAnimationCurveGenScript::ClearEverything() {
  const auto worker = std::exchange(_instance, nullptr);
  if (!worker) return;
  worker->queue.clear();
  rt::DestroyImmediate(worker->GetSceneObject());
}

void SimpleAnimationCurveGenScript::OnFrame() {
  // A callback may call ClearEverything, so this reference keeps the worker alive until the method
  // ends.
  const rt::Ref<SimpleAnimationCurveGenScript> self(this);
  const int limit = SimpleAnimationCurveGen::MaxConcurrentGens;
  // Counted before the loop, so that items which callbacks add wait for a later frame.
  size_t count = limit < 1 ? queue.size() : std::min(queue.size(), size_t(limit));
  for (; count > 0 && !queue.empty(); --count) {
    // Taken out before the call, since a callback may change the queue through QuickGen or
    // ClearCache.
    const auto item = std::move(queue.front());
    queue.pop_front();
    rt::Guarded([&] { SimpleAnimationCurveGen::DoGenerate(item.data, item.onCompete); });
  }
  // After a callback has cleared everything, _instance may be null or a newer worker, which must
  // stay.
  if (queue.empty() && _instance == self) ClearEverything();
}

}  // namespace Kestrum::Nimbo::SimpleAnim
