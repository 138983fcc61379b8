/*
 * Makes entities by copying templates that are listed by id and variant, either at once or
 * asynchronously. Both ways find the template with GetTemplate and pass the copy through EntityOf,
 * which hands out only objects that carry an SWEntity. The loader installs its provider in
 * SimWorldMan.
 */
#include "world/simworld/entity/EntityProvider.h"

#include "engine/scene/content/Copy.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IEntityProvider);
RT_CLASS(EntitProviderInfo, STOWBIN_RECORD, STOWBIN_FIELD(0, entityId), STOWBIN_FIELD(1, variantId),
         STOWBIN_FIELD(2, entityPrefab));
RT_CLASS(SimpleEntityProvider, RT_BASES(rt::DataAsset, IEntityProvider, IPackedRecords, rt::ISaveCallbacks),
         RT_FIELD(_records).As("_entities").Hidden().With(rt::Serialized).With(rt::ByReference),
         RT_FIELD(_serializeCtx).Hidden().With(rt::Serialized).With(rt::ByReference));
RT_CLASS(SimpleEntityProviderLoader, RT_BASES(rt::Behaviour), RT_FIELD(provider));

namespace {

rt::Ref<SWEntity> EntityOf(const rt::Ref<rt::SceneObject>& made, const rt::Box& shownAs) {
  rt::Ref<SWEntity> entity = made->GetComponent<SWEntity>();
  if (!entity) {
    GetWorldLogger()->Error(made, "对象：{0}不包含SWEntity组件。", shownAs);
    // Nobody else knows the object.
    rt::Destroy(made);
  }
  return entity;
}

}  // namespace

rt::Ref<EntitProviderInfo> SimpleEntityProvider::GetInfo(const std::string& id, const std::string& variantId) const {
  // Absent records are skipped. If two records name the same pair, the earlier one hides the
  // later.
  for (const auto& info : _records)
    if (info && OrEmpty(info->entityId) == id && OrEmpty(info->variantId) == variantId) return info;
  return nullptr;
}

rt::Ref<rt::SceneObject> SimpleEntityProvider::GetTemplate(const std::string& id, const std::string& variantId) const {
  if (auto info = GetInfo(id, variantId)) return info->entityPrefab;
  throw rt::NullReferenceException("无法找到entiyId为" + id + "，变体为" + variantId + "的实体。");
}

rt::Ref<SWEntity> SimpleEntityProvider::LoadEntity(std::string id, std::string variantId) {
  rt::Ref<rt::SceneObject> made = rt::Copy(GetTemplate(id, variantId));
  return EntityOf(made, made);
}

// The strings and the token come by value because the coroutine may outlive the caller's
// variables.
rt::Task<rt::Ref<SWEntity>> SimpleEntityProvider::LoadEntityAsync(std::string id, std::string variantId,
                                                                  rt::CancelToken token) {
  rt::Ref<rt::SceneObject> original = GetTemplate(id, variantId);
  rt::Ref<rt::CopyOperation> copying = rt::CopyAsync(original);
  rt::CancelRegistration onCancel = token.Register({copying, &rt::CopyOperation::Cancel});
  co_await copying;
  // Once the wait is over, a later cancel must not reach the finished copy.
  onCancel.Unregister();
  // A finished copy is handed on even if the token was cancelled meanwhile. Only without a result
  // does the token matter: a cancelled one throws, and otherwise the failure is logged and none
  // returned.
  if (!copying->GetResult().empty()) co_return EntityOf(copying->GetResult().front(), copying);
  token.ThrowIfCancelled();
  GetWorldLogger()->Error("无法异步目标对象:{0}", original);
  co_return nullptr;
}

void SimpleEntityProviderLoader::OnCreated() { SimWorldMan::SetInstance(rt::Ref<IEntityProvider>(provider)); }

}  // namespace Kestrum::Nimbo::SimWorld
