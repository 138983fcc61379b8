/*
 * Keeps the list of transformers and installs Transform as the engine's single id hook. Adding a
 * transformer installs the hook, and from then on the engine's ids pass through the list until one
 * gives an answer.
 */
#include "services-2d/assets/AddressablesIdTransformer.h"

#include "engine/assets/Assets.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Modules::Addressable {

RT_CLASS(ICustomIdTransormer);
RT_CLASS(AddressablesIdTransformer);

static bool _inited = false;
static std::vector<rt::Ref<ICustomIdTransormer>> _transformers;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  _inited = false;
  std::exchange(_transformers, {});
});

void AddressablesIdTransformer::CheckInit() {
  const rt::Assets::IdTransform hook = &Transform;
  // The first call finds _inited false and reports nothing. Later calls compare hooks, and the
  // line after the check puts ours back in either case.
  if (std::exchange(_inited, true) && rt::Assets::GetIdTransform() != hook) {
    auto log = Log::LogManager::GetLogger<AddressablesIdTransformer>();
    log->Error("");
    log->Error("Addressables.InternalIdTransformFunc被复写，请检查代码！");
  }
  rt::Assets::SetIdTransform(hook);
}

void AddressablesIdTransformer::AddTransformer(rt::Ref<ICustomIdTransormer> transformer) {
  CheckInit();
  _transformers.push_back(std::move(transformer));
}

void AddressablesIdTransformer::RemoveTransformer(rt::Ref<ICustomIdTransormer> transformer) {
  if (auto found = std::ranges::find(_transformers, transformer); found != _transformers.end())
    _transformers.erase(found);
}

std::string AddressablesIdTransformer::Transform(const rt::Ref<rt::AssetLocation>& location) {
  // Walks over a copy, so a transformer may add or remove others while it is being asked.
  for (const auto& transformer : std::vector(_transformers)) {
    if (std::string id = transformer->Transform(location); !id.empty()) return id;
  }
  return location->GetInternalId();
}

std::optional<std::string> FindModuleId(const std::string& internalId) {
  // The search starts behind the leading mark. "#Common#/a" has its end at 7 and gives six
  // characters from 1; "##/a" gives an empty id, which differs from none.
  const size_t end = internalId.find('#', 1);
  if (!internalId.starts_with('#') || end == std::string::npos) return {};
  return internalId.substr(1, end - 1);
}

}  // namespace Kestrum::Modules::Addressable
