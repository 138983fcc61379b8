#pragma once
#include <deque>

#include "engine/scene/Behaviour.h"
#include "scene-tools/simple-animation/SimpleAnimationData.h"

namespace Kestrum::Nimbo::SimpleAnim {

// Turns the handles of key frames into easing samples: at once, or through a queue, so that players which are created
// together need not all pay in the same frame. For the main thread.
//
// Two tracks of one property, two easings from one frame, and keys more than 100,000 frames apart throw
// ArgumentException; from the queue it is logged.
class SimpleAnimationCurveGen {
 public:
  using Callback = rt::Action<const CurveMap&>;
  struct QueueItem {
    rt::Ref<SimpleAnimationData> data;
    Callback onCompete;
  };
  // How many queued animations are served in one frame; below 1, all of them.
  static int MaxConcurrentGens;

  // The callback comes in a later frame.
  static void Generate(rt::Ref<SimpleAnimationData> data, Callback onComplete);
  // Makes the animation's curves at once. Its first queued item is dropped, and that item's callback never comes.
  static CurveMap QuickGen(rt::Ref<SimpleAnimationData> data);
  static void DoGenerate(rt::Ref<SimpleAnimationData> data, const Callback& onComplete);
  // Returns two samples for each frame between the keys, and none unless `b` comes after `a`.
  static EasingSamples GeneratePartial(const SimpleAnimationFrame& a, const SimpleAnimationFrame& b);
  static rt::Vector3 CalcBezier(rt::Vector2 a, rt::Vector2 b, rt::Vector2 c, rt::Vector2 d, float t);
  static float CubicBezier(float a, float b, float c, float d, float t);
  // Empties the queue; its callbacks never come.
  static void ClearCache();
};

// Serves the queue. It survives scene loads, and removes itself when nothing is left.
class SimpleAnimationCurveGenScript : public rt::Behaviour {
  RT_OBJECT(SimpleAnimationCurveGenScript)
  std::deque<SimpleAnimationCurveGen::QueueItem> queue;

  // Makes the worker when there is none.
  static rt::Ref<SimpleAnimationCurveGenScript> GetIns();
  static bool GetHasInstance();
  static void ClearEverything();

 protected:
  void OnFrame() override;
};

}  // namespace Kestrum::Nimbo::SimpleAnim
