#include "world/simworld/internal/EntityBags.h"

#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/serializing/DataBagManProcessor.h"
#include "world/simworld/serializing/EntityPersistenceController.h"

namespace Kestrum::Nimbo::SimWorld {

rt::Ref<EntityData> EntityBags::Load(const rt::Ref<SWEntity>& entity, rt::Ref<EntityData> record) {
  const rt::Ref<DataBagData> bag = DataBagManProcessor::GetInstance()->LoadDataBag(entity)->GetValue();
  const rt::Ref<SaveToDataBagConf> conf = entity->entityConf->persistenceConf->dataBagConf;
  if (const rt::Ref<EntityData> root = bag->GetRootEntityData()) {
    if (record) return record;
    if (conf->customShareCode == bag->GetShareCode() || root->GetIdentity().Matches(entity)) return root;
    GetWorldLogger()->Error(
        entity, "当前 entity 并未使用 ShareCode 共享数据，且 entityId和 variantId 和数据包里的不匹配，拒绝加载");
    return nullptr;
  }
  if (!record) record = EntityMoves::NewDataOf(entity);
  const auto former = rt::Cast<DataBagData>(record->GetKmParent());
  bag->InitEntityData(conf, record);
  if (former) former->SetRootEntityData(nullptr);
  return record;
}

rt::Ref<EntityData> EntityBags::Follow(EntityChildData& link) {
  const std::string bagId = OrEmpty(link.GetDataBagPointer().DataBagId);
  if (bagId.empty()) return link.GetEntityData();
  const rt::Ref<DataBagRC> bag = DataBagManProcessor::GetInstance()->GetDataBag(bagId, false);
  const rt::Ref<EntityData> record = bag->GetValue() ? bag->GetValue()->GetRootEntityData() : nullptr;
  bag->Dispose();
  return record;
}

std::optional<DataBagPointerData> EntityBags::GetPointer(const rt::Ref<SWEntity>& entity) {
  if (!EntityExtensions::IsRootOfDataBag(entity)) return std::nullopt;
  const rt::Ref<SaveToDataBagConf> conf = entity->entityConf->persistenceConf->dataBagConf;
  const rt::Ref<DataBagRC> bag = EntityPersistenceControllerExtensions::GetDataBagRef(entity);
  if (!bag || !bag->GetValue()) {
    GetWorldLogger()->Error(entity, "无法找到名为{0}的 DataBag", OrEmpty(conf->dataBagId));
    return std::nullopt;
  }
  if (bag->GetValue()->GetRootEntityData() != entity->GetEntityData()) return std::nullopt;
  return DataBagPointerData{conf->dataBagId, conf->ensureUniqueness, bag->GetValue()->GetHashCode()};
}

}  // namespace Kestrum::Nimbo::SimWorld
