#include "world/simworld/matter/MatterContainers.h"

#include <algorithm>

#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/entity/DataDriven.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/matter/MatterPresenters.h"

namespace Kestrum::Nimbo::SimWorld::Matters {

RT_CLASS(MatterContainerConf, STOWBIN_RECORD, RT_MARK(rt::Serializable), STOWBIN_FIELD(0, filter),
         STOWBIN_FIELD(1, capacity), STOWBIN_FIELD(2, predefinedMatterId), STOWBIN_FIELD(3, predefinedAmount),
         STOWBIN_FIELD(4, mixIdFillBehavior), STOWBIN_FIELD(5, presenters).With(Stowbin::Array),
         STOWBIN_FIELD(6, actionsOnMatterChange).With(Stowbin::Array),
         STOWBIN_FIELD(7, actionsOnAmountChange).With(Stowbin::Array));
RT_CLASS(MatterContainerGroupConf, RT_BASES(IAfterSectionDataDriven, ICreateEntityController), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityConfSection, 9), STOWBIN_FIELD(0, containers).With(Stowbin::Array));
RT_CLASS(MatterContainerInfo, RT_FIELD(entityInstanceId), RT_FIELD(matterId), RT_FIELD(amount), RT_FIELD(capacity),
         RT_FIELD(containerIndex));
RT_CLASS(EntityMatterChangedSignal, RT_FIELD(slot), RT_FIELD(type), RT_FIELD(idValue), RT_FIELD(amountValue));
RT_CLASS(MatterContainerData, RT_BASES(ObservableRecord), STOWBIN_RECORD, RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _matterId), STOWBIN_FIELD(1, _amount));
RT_CLASS(MatterContainerSectionData, RT_BASES(ObservableRecord, IEntityDataSection), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityDataSection, 0), RT_MARK(Keelmoor::SavableAttribute),
         STOWBIN_FIELD(0, _dataList.source).As("_dataList"));
RT_CLASS(EntityMattersController, RT_BASES(EntityControllerBase));

void MatterContainerGroupConf::AfterDataDriven(const rt::Ref<SWEntity>& entity) {
  for (const rt::Ref<MatterContainerConf>& container : OrEmpty(containers))
    for (const auto& presenter : OrEmpty(container->presenters)) DataDriven::Analyze(entity, presenter);
}

// ---- One container.

EntityMattersController::DataModel::DataModel(const rt::Ref<SWEntity>& entity, int32_t index,
                                              rt::Ref<MatterContainerConf> conf, rt::Ref<MatterContainerData> data)
    : _index(index),
      _ent(entity),
      _instanceId(entity->GetInstanceId()),
      _conf(std::move(conf)),
      _data(std::move(data)) {}

const RecordText& EntityMattersController::DataModel::GetMatterId() const { return _data->GetMatterId(); }
int32_t EntityMattersController::DataModel::GetAmount() const { return _data->GetAmount(); }

MatterContainerInfo EntityMattersController::DataModel::ToInfo() const {
  return {_instanceId, _index, GetMatterId(), GetAmount(), _conf->capacity};
}

void EntityMattersController::DataModel::SetContent(RecordText id, int32_t amount) {
  using enum EntityMatterChangedSignal::ChangeType;
  const MatterContainerInfo last = ToInfo();
  if (amount < 0) GetWorldLogger()->Error(_ent.Lock(), "出现负数的物质数量: {0}，请检查！", amount);
  _data->SetMatterId(id);
  _data->SetAmount(amount);
  // Whoever hears of the first change may have made another one.
  auto tellOfId = [&] {
    if (last.matterId != id && GetMatterId() == id)
      Announce(ToInfo(), _conf->actionsOnMatterChange, {_index, Id, id, 0});
  };
  auto tellOfAmount = [&] {
    if (last.amount == amount || GetAmount() != amount) return;
    MatterContainerInfo shown = ToInfo();
    if (!id) shown.matterId = last.matterId;
    Announce(shown, _conf->actionsOnAmountChange, {_index, Amount, std::nullopt, amount});
  };
  if (id) tellOfId();
  tellOfAmount();
  if (!id) tellOfId();
}

void EntityMattersController::DataModel::Announce(const MatterContainerInfo& shown,
                                                  const MatterContainerConf::Actions& actions,
                                                  EntityMatterChangedSignal signal) const {
  const rt::Ref<SWEntity> entity = _ent.Lock();
  auto isAlive = [&] { return entity && !entity->GetDestroyed(); };
  if (isAlive()) UpdatePresenters(entity, shown);
  if (isAlive()) EntityActionProcessor::GetInstance()->Process(entity, actions);
  if (isAlive()) EntitySignalHelper::Emit(entity, EntityMatterChangedSignal::EVENT_NAME, std::move(signal));
}

void EntityMattersController::DataModel::UpdatePresenters(const rt::Ref<SWEntity>& entity,
                                                          const MatterContainerInfo& shown) const {
  const std::vector<rt::Ref<IMatterContainerPresenter>> presenters = OrEmpty(_conf->presenters);
  if (presenters.empty())
    return GetWorldLogger()->Error(entity, "实体：{0}的matter容器：{1}没有配置Presenter", entity, _index);
  for (const rt::Ref<IMatterContainerPresenter>& presenter : presenters) {
    if (!presenter) continue;
    if (auto controller = rt::Cast<EntityMatterPresenterControllerBase>(presenter->GetController()))
      controller->Update(presenter, shown);
  }
}

// ---- All containers of an entity.

EntityMattersController::EntityMattersController(const rt::Ref<SWEntity>& entity) : EntityControllerBase(entity) {
  auto group = entity->entityConf ? entity->entityConf->GetSection<MatterContainerGroupConf>() : nullptr;
  if (!group) throw rt::NullReferenceException("MatterContainerGroupConf");
  const rt::Ref<EntityData> entityData = entity->GetEntityData();
  if (!entityData) throw rt::NullReferenceException("EntityData");
  auto section = entityData->GetOrCreateSection<MatterContainerSectionData>();
  const auto& containers = OrEmpty(group->containers);
  const auto saved = section->GetDataList();
  if (!saved || saved->GetCount() != std::ssize(containers) || saved->Contains(nullptr)) {
    auto fresh = rt::New<MatterContainerSectionData::List>();
    for (size_t i = 0; i < containers.size(); ++i) fresh->items.push_back(rt::New<MatterContainerData>());
    section->SetDataList(fresh);
  }
  for (int32_t i = 0; i < std::ssize(containers); ++i)
    _combinedInfoList.emplace_back(entity, i, containers[i], section->GetDataList()->Get(i));
}

void EntityMattersController::OnCompletelyInitialized() {
  rt::Ref self(this);
  for (const DataModel& container : _combinedInfoList) {
    const rt::Ref<SWEntity> entity = GetOwnerEntity();
    if (!entity || entity->GetDestroyed()) return;
    if (!OrEmpty(container.GetMatterId()).empty() && !OrEmpty(container.GetConf().presenters).empty())
      LogFailure([&] { container.UpdatePresenters(entity, container.ToInfo()); });
  }
}

const EntityMattersController::DataModel* EntityMattersController::Find(int32_t containerIndex) const {
  return containerIndex >= 0 && containerIndex < GetContainersCount() ? &_combinedInfoList[containerIndex] : nullptr;
}
EntityMattersController::DataModel* EntityMattersController::Find(int32_t containerIndex) {
  return const_cast<DataModel*>(std::as_const(*this).Find(containerIndex));
}

MatterContainerInfo EntityMattersController::GetInfo(int32_t containerIndex) const {
  const DataModel* container = Find(containerIndex);
  return container ? container->ToInfo() : MatterContainerInfo();
}

int64_t EntityMattersController::GetRoom(const DataModel& container, const RecordText& matterId, int32_t amount,
                                         bool needsFillAll, int32_t taken) {
  const MatterContainerConf& conf = container.GetConf();
  const int64_t left = std::max<int64_t>(int64_t(container.GetAmount()) - taken, 0);
  const bool holdsOther = left > 0 && container.GetMatterId() != matterId;
  if (holdsOther && conf.mixIdFillBehavior == MatterContainerConf::MixIdFillBehavior::Reject) return 0;
  if (!conf.filter->Filter(matterId)) return 0;
  if (holdsOther) return conf.capacity;
  const int64_t room = conf.capacity - left;
  return needsFillAll && room < amount ? 0 : room;
}

int64_t EntityMattersController::GetRoom(int32_t containerIndex, const RecordText& matterId, int32_t taken) const {
  const DataModel* container = Find(containerIndex);
  return container ? GetRoom(*container, matterId, 0, false, taken) : 0;
}

bool EntityMattersController::CanFill(int32_t containerIndex, const RecordText& matterId, int32_t amount,
                                      bool fullAmountFill) const {
  const DataModel* container = Find(containerIndex);
  return container && GetRoom(*container, matterId, amount, fullAmountFill) > 0;
}

int32_t EntityMattersController::TryFill(int32_t containerIndex, const RecordText& matterId, int32_t amount,
                                         bool fullAmountFill) {
  rt::Ref self(this);
  DataModel* container = Find(containerIndex);
  const int64_t room = container ? GetRoom(*container, matterId, amount, fullAmountFill) : 0;
  if (room < 1) return 0;
  const auto added = static_cast<int32_t>(std::min<int64_t>(room, amount));
  container->SetContent(matterId, (container->GetMatterId() == matterId ? container->GetAmount() : 0) + added);
  return added;
}

bool EntityMattersController::Gives(const DataModel& container, const RecordText& matterId, int32_t amount,
                                    bool fullAmountDump) {
  if (!OrEmpty(matterId).empty() && matterId != container.GetMatterId()) return false;
  return !fullAmountDump || container.GetAmount() >= amount;
}

int32_t EntityMattersController::CanDump(int32_t containerIndex, int32_t amount, bool fullAmountDump) const {
  return CanDump(containerIndex, std::nullopt, amount, fullAmountDump);
}

int32_t EntityMattersController::CanDump(int32_t containerIndex, const RecordText& matterId, int32_t amount,
                                         bool fullAmountDump) const {
  const DataModel* container = Find(containerIndex);
  return container && Gives(*container, matterId, amount, fullAmountDump) ? std::min(amount, container->GetAmount())
                                                                          : 0;
}

int32_t EntityMattersController::TryDump(int32_t containerIndex, int32_t amount, bool fullAmountDump) {
  return TryDump(containerIndex, std::nullopt, amount, fullAmountDump);
}

int32_t EntityMattersController::TryDump(int32_t containerIndex, const RecordText& matterId, int32_t amount,
                                         bool fullAmountDump) {
  rt::Ref self(this);
  DataModel* container = Find(containerIndex);
  if (!container || !Gives(*container, matterId, amount, fullAmountDump)) return 0;
  const int32_t taken = std::min(amount, container->GetAmount());
  const int32_t left = container->GetAmount() - taken;
  container->SetContent(left == 0 ? std::nullopt : container->GetMatterId(), left);
  return taken;
}

// ---- Where containers stand.

namespace MatterContainerExtensions {
namespace {

const std::vector<rt::Ref<MatterContainerConf>>& GetContainers(const rt::Ref<EntityConf>& entityConf) {
  static const std::vector<rt::Ref<MatterContainerConf>> none;
  auto group = entityConf ? entityConf->GetSection<MatterContainerGroupConf>() : nullptr;
  return group ? OrEmpty(group->containers) : none;
}

}  // namespace

int32_t GetMatterContainerIndex(const rt::Ref<EntityConf>& entityConf, const rt::Ref<MatterContainerConf>& container) {
  const auto& containers = GetContainers(entityConf);
  const auto found = std::ranges::find(containers, container);
  return found == containers.end() ? -1 : static_cast<int32_t>(found - containers.begin());
}
int32_t GetMatterContainerIndex(const rt::Ref<SWEntity>& entity, const rt::Ref<MatterContainerConf>& container) {
  return GetMatterContainerIndex(entity->entityConf, container);
}

rt::Ref<MatterContainerConf> GetMatterContainer(const rt::Ref<EntityConf>& entityConf, int32_t containerIndex) {
  const auto& containers = GetContainers(entityConf);
  return containerIndex >= 0 && containerIndex < std::ssize(containers) ? containers[containerIndex] : nullptr;
}
rt::Ref<MatterContainerConf> GetMatterContainer(const rt::Ref<SWEntity>& entity, int32_t containerIndex) {
  return GetMatterContainer(entity->entityConf, containerIndex);
}

}  // namespace MatterContainerExtensions

}  // namespace Kestrum::Nimbo::SimWorld::Matters
