#include "scripting/quilox/core/Util.h"

#include <fmt/format.h>

#include <random>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/scene/KeepForApp.h"
#include "engine/text/DateTime.h"

namespace Quillfox {

RT_CLASS(EngineDestroyable, RT_BASES(Plainkit::IDestroyable));

namespace {

constexpr size_t kLongestPrefix = 248;
constexpr uint32_t kIdFactor = 0x100002B;  // Odd, so that no two counts give the same product.

// The scenes own them.
rt::WeakRef<rt::SceneObject> _sceneGo, _globalGo;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { _sceneGo = _globalGo = nullptr; });

rt::Ref<rt::SceneObject> GetHelper(rt::WeakRef<rt::SceneObject>& known, const char* name, bool keepAcrossLoads) {
  if (auto helper = known.Lock()) return helper;
  auto helper = rt::New<rt::SceneObject>(name);
  if (keepAcrossLoads) rt::KeepForApp(helper);
  helper->GetTransform()->SetAsFirstSibling();
  known = helper;
  return helper;
}

}  // namespace

rt::Ref<rt::SceneObject> Util::GetQuiloxSceneSceneObject() { return GetHelper(_sceneGo, "[Quillfox.Scene]", false); }
rt::Ref<rt::SceneObject> Util::GetQuiloxGlobalSceneObject() { return GetHelper(_globalGo, "{Quillfox.Global}", true); }

void Util::Cleanup() {
  // At once: a start-up in the same frame must not build on objects that are about to go.
  rt::DestroyImmediate(_sceneGo.Lock());
  rt::DestroyImmediate(_globalGo.Lock());
}

std::string Util::GenerateId(std::string_view prefix) {
  static uint32_t _idBase = uint32_t(rt::DateTime::UtcNow().GetTicks());
  if (rt::LengthInUnits(prefix) > kLongestPrefix) throw rt::ArgumentException("The prefix is too long.", "prefix");
  return fmt::format("{}{:08x}", prefix, _idBase++ * kIdFactor);
}

std::string Util::GenerateRandomId() {
  // Not the engine's random source: a game that seeds that one would get the same ids again.
  static std::mt19937_64 random = [] {
    std::random_device device;
    std::seed_seq seed{device(), device(), device(), device()};
    return std::mt19937_64(seed);
  }();
  return fmt::format("{:016x}{:016x}", random(), random());
}

bool Util::ValidateName(std::string_view name) {
  return !rt::IsBlank(name) && name.find_first_of(InvalidChars) == std::string_view::npos;
}

std::string SceneObjectPathExtensions::GetHierarchyPath(const rt::Ref<rt::SceneObject>& go) {
  if (!go) throw rt::ArgumentNullException("go");
  return GetHierarchyPath(go->GetTransform());
}

std::string SceneObjectPathExtensions::GetHierarchyPath(const rt::Ref<rt::Transform>& trans) {
  if (!trans) throw rt::ArgumentNullException("trans");
  std::string path = trans->GetName();
  for (auto above = trans->GetParent(); above; above = above->GetParent()) path.insert(0, above->GetName() + "/");
  return path;
}

void EngineDestroyable::Dispose() {
  rt::Ref self(this);
  _onDestroy->Trigger();
  _obj = nullptr;
}

}  // namespace Quillfox
