/*
 * Times the life of scene objects: calling their components each frame, making, copying and
 * destroying them, and reading a scene from text. Plain C++ objects of the same size are the
 * measure for calls and for making, and a count of the text's lines is the measure for loading.
 * The benchmarks that make scene objects share MakeObjects, and those that load share the text of
 * GetSceneText. Scene objects live in global state, so they are destroyed or reset before another
 * benchmark starts.
 */
#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "engine/core/Describe.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/content/SceneWriter.h"
#include "engine/scene/internal/FrameCalls.h"

// Scene objects and components against the same made and called by hand.
namespace bench {

class Spinner : public rt::Behaviour {
  RT_OBJECT(Spinner)
  float speed = 1;
  std::string title = "spinner";
  rt::Vector3 axis;
  rt::Ref<rt::SceneObject> next;
  float angle = 0;

 protected:
  void OnFrame() override { angle += speed; }
};

// The angle is left out of the list: it is the running state that OnFrame changes, while the
// listed fields are what GetSceneText fills in.
RT_CLASS(Spinner, RT_BASES(rt::Behaviour), RT_FIELD(speed), RT_FIELD(title), RT_FIELD(axis), RT_FIELD(next));

}  // namespace bench

namespace {

using bench::Spinner;
constexpr int kObjects = 10000;
constexpr int kSceneObjects = 5000;

// What a component is in memory, without an engine around it.
struct PlainSpinner {
  virtual ~PlainSpinner() = default;
  virtual void Run() { angle += speed; }
  float speed = 1, angle = 0;
  // Pads to the size of a Spinner: the pointer for virtual calls takes 8 bytes and the two floats
  // 8 more, which makes the 16 taken off here.
  char rest[sizeof(Spinner) - 16];
};

std::vector<rt::Ref<rt::SceneObject>> MakeObjects(int count) {
  std::vector<rt::Ref<rt::SceneObject>> objects;
  for (int i = 0; i < count; ++i) {
    objects.push_back(rt::New<rt::SceneObject>("spinner " + std::to_string(i)));
    objects.back()->AddComponent<Spinner>();
  }
  return objects;
}

void CallPlainObjects(benchmark::State& state) {
  std::vector<std::unique_ptr<PlainSpinner>> objects;
  for (int i = 0; i < kObjects; ++i) objects.push_back(std::make_unique<PlainSpinner>());
  for (auto _ : state) {
    for (auto& object : objects) object->Run();
  }
}
BENCHMARK(CallPlainObjects)->Unit(benchmark::kMicrosecond);

void CallComponents(benchmark::State& state) {
  auto objects = MakeObjects(kObjects);
  // One frame before the timing, so that work done only for new components isn't counted.
  rt::FrameCalls::Frame();
  for (auto _ : state) rt::FrameCalls::Frame();
  rt::SceneManager::Reset();
}
BENCHMARK(CallComponents)->Unit(benchmark::kMicrosecond);

// Three allocations for each, as a scene object with two components has.
void MakeAndDeletePlainObjects(benchmark::State& state) {
  Allocations allocations(state);
  for (auto _ : state) {
    std::vector<std::unique_ptr<PlainSpinner>> objects;
    // The vector is made inside the loop, so each pass also pays for deleting its 30,000 objects.
    for (int i = 0; i < kObjects * 3; ++i) objects.push_back(std::make_unique<PlainSpinner>());
  }
}
BENCHMARK(MakeAndDeletePlainObjects)->Unit(benchmark::kMillisecond);

void MakeAndDestroySceneObjects(benchmark::State& state) {
  Allocations allocations(state);
  for (auto _ : state) {
    for (auto& object : MakeObjects(kObjects)) rt::DestroyImmediate(object);
  }
  rt::SceneManager::Reset();
}
BENCHMARK(MakeAndDestroySceneObjects)->Unit(benchmark::kMillisecond);

void CopyTemplate(benchmark::State& state) {
  auto original = MakeObjects(1)[0];
  // The copy goes in the same pass, so the scene doesn't grow and each copy is made under equal
  // conditions.
  for (auto _ : state) rt::DestroyImmediate(rt::Copy(original));
  rt::SceneManager::Reset();
}
BENCHMARK(CopyTemplate);

// A scene of objects with a component, ten to a tree.
const std::string& GetSceneText() {
  // Built at the first call and kept for all later ones, so each benchmark reads the same text.
  static const std::string text = [] {
    auto objects = MakeObjects(kSceneObjects);
    std::vector<rt::Ref<rt::SceneObject>> roots;
    for (int i = 0; i < kSceneObjects; ++i) {
      auto spinner = objects[i]->GetComponent<Spinner>();
      spinner->speed = i;
      spinner->title = "number " + std::to_string(i);
      // The references form a ring through all the trees: object 9 points to 10 in the next tree,
      // and 4999 back to 0.
      spinner->next = objects[(i + 1) % kSceneObjects];
      objects[i]->GetTransform()->SetLocalPosition({i * 0.1f, 1, 2});
      // Objects 0, 10, 20 and so on become roots, and the nine after each become its children. The
      // 5,000 objects make 500 trees. Object 0 is a root, so roots.back() always finds one.
      if (i % 10 == 0) roots.push_back(objects[i]);
      else objects[i]->GetTransform()->SetParent(roots.back()->GetTransform(), false);
    }
    std::string result = rt::SceneWriter(nullptr).WriteObjects(roots);
    // The text is complete by now, and the objects it was written from would only burden the
    // benchmarks that follow.
    rt::SceneManager::Reset();
    return result;
  }();
  return text;
}

// The measure for loading: every byte looked at once.
void CountLinesOfScene(benchmark::State& state) {
  const std::string& text = GetSceneText();
  for (auto _ : state) benchmark::DoNotOptimize(std::count(text.begin(), text.end(), '\n'));
}
BENCHMARK(CountLinesOfScene)->Unit(benchmark::kMillisecond);

void ParseScene(benchmark::State& state) {
  for (auto _ : state) rt::ContentText(GetSceneText(), "bench.scene");
}
BENCHMARK(ParseScene)->Unit(benchmark::kMillisecond);

void LoadScene(benchmark::State& state) {
  // Fetched before the loop, so that building the text isn't timed. Each pass parses it, makes the
  // objects and destroys them again, so the time covers all three.
  const std::string& text = GetSceneText();
  for (auto _ : state) {
    for (auto& root : rt::SceneReader(rt::ContentText(text, "bench.scene"), nullptr).ReadObjects()) {
      rt::DestroyImmediate(root);
    }
  }
}
BENCHMARK(LoadScene)->Unit(benchmark::kMillisecond);

const Comparisons comparisons{
    {"10,000 scene objects made and destroyed", "MakeAndDestroySceneObjects", "as many plain ones of their size",
     "MakeAndDeletePlainObjects", 5},
};

}  // namespace
