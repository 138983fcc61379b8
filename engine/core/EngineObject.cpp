#include "engine/core/EngineObject.h"

#include <vector>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/TakeOut.h"

namespace rt {

RT_CLASS(EngineObject, RT_PROPERTY(Name).As("name"), RT_GETTER(InstanceID), RT_PROPERTY(HideFlags).As("hideFlags"));

namespace {

struct Waiting {
  Ref<EngineObject> object;
  double delay;
  double due;  // known from the end of the frame in which the wait began
};
std::vector<Waiting> waiting;

}  // namespace

// Each thread takes a thousand numbers at a time: a counter for all would cost as much as a small constructor.
static int NextInstanceID() {
  constexpr int kBlock = 1000;
  static std::atomic<int> lastBlockEnd{0};
  [[gnu::tls_model("initial-exec")]] static constinit thread_local int last = 0;
  if (last % kBlock == 0) last = lastBlockEnd.fetch_add(kBlock, std::memory_order_relaxed);
  return ++last;
}

EngineObject::EngineObject() : _instanceID(NextInstanceID()) {}

std::string EngineObject::ToString() const { return GetName() + " (" + std::string(GetType().GetName()) + ")"; }

void EngineObject::DestroyImmediate() { MarkDestroyed(); }

void Destroy(const Ref<EngineObject>& object, double delay) {
  if (object) waiting.push_back({object, std::max(delay, 0.0), -1});
}

void DestroyDue(double time, double tolerance) {
  // What is handed in by the clean-up of others still goes in this frame.
  for (size_t i = 0; i < waiting.size(); ++i) {
    if (waiting[i].due < 0) waiting[i].due = time + waiting[i].delay;
    if (waiting[i].due > time + tolerance) continue;
    Ref<EngineObject> object = std::move(waiting[i].object);
    Guarded([&] { DestroyImmediate(object); }, object.Get());
  }
  // Those that went before their time are let go of as well.
  TakeOut(waiting, [](const Waiting& entry) { return !entry.object; });
}

}  // namespace rt
