#include "world/simworld/crafting/CraftPresenters.h"

#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/scene/Transform.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/crafting/EntityRecipe.h"
#include "world/simworld/crafting/MatterRecipe.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntitySpawner.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/serializing/EntityPersistenceController.h"
#include "world/simworld/slots/EntityPlacementController.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

RT_CLASS(ICraftResultPresentConf, RT_BASES(ICreateEntityController));
RT_CLASS(CraftResultPresentController, RT_BASES(EntityControllerBase));
// The tags: 0 GeneralEntityCraftResultPresenterConf, 1 GeneralMatterCraftResultPresenterConf.
RT_CLASS(ICompositeResultPresentConf, RT_BASES(ICreateEntityControllerAndMap),
         RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(CompositeCraftResultPresentControllerBase, RT_BASES(EntityControllerBase));
RT_CLASS(CompositeCraftResultPresentController, RT_BASES(CraftResultPresentController));
// Slot 0 is free.
RT_CLASS(CompositeCraftResultPresenterConf,
         RT_BASES(CraftResultPresenterConfBase<CompositeCraftResultPresentController>, IDataDriven), STOWBIN_RECORD,
         STOWBIN_FIELD(1, presentConfs).With(Stowbin::Array), STOWBIN_FIELD(2, actionsOnPresent).With(Stowbin::Array));
RT_CLASS(GeneralEntityCraftResultPresentController, RT_BASES(CompositeCraftResultPresentControllerBase));
RT_CLASS(GeneralEntityCraftResultPresenterConf,
         RT_BASES(CompositeResultPresentConf<GeneralEntityCraftResultPresentController>), STOWBIN_RECORD,
         STOWBIN_TAG(ICompositeResultPresentConf, 0), STOWBIN_FIELD(1, syncInputParent));
RT_CLASS(GeneralMatterCraftResultPresentController, RT_BASES(CompositeCraftResultPresentControllerBase));
RT_CLASS(GeneralMatterCraftResultPresenterConf,
         RT_BASES(CompositeResultPresentConf<GeneralMatterCraftResultPresentController>), STOWBIN_RECORD,
         STOWBIN_TAG(ICompositeResultPresentConf, 1));

namespace {

using Infos = CommonRecipeCraftResult;

template <class TConf>
rt::Ref<TConf> EnsureConf(const rt::Ref<ICompositeResultPresentConf>& conf) {
  rt::Ref<TConf> typed = rt::Cast<TConf>(conf);
  if (typed.IsNull()) throw rt::InvalidCastException();
  return typed;
}

template <class TRecipe>
bool HasAny(const rt::Ref<CommonRecipeCraftResult>& result) {
  return !Infos::OfKind<typename TRecipe::InputInfo>(result->GetInputInfo()).empty() ||
         !Infos::OfKind<typename TRecipe::OutputInfo>(result->GetOutputInfo()).empty();
}

}  // namespace

// ---- Composite results

const rt::Type& ICompositeResultPresentConf::GetBaseControllerType() const {
  return CompositeCraftResultPresentControllerBase::StaticType();
}

rt::Task<rt::Ref<rt::Object>> CompositeCraftResultPresentControllerBase::PrepareResult(Conf, Result) {
  co_return nullptr;
}

void CompositeCraftResultPresentController::Present(rt::Ref<ICraftResultPresentConf> conf, rt::Ref<rt::Object> result) {
  const auto composite = rt::Cast<CompositeCraftResultPresenterConf>(conf);
  const auto crafted = rt::Cast<CommonRecipeCraftResult>(result);
  if (composite.IsNull() || crafted.IsNull()) throw rt::NotSupportedException();
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  std::vector<Part> parts;
  for (const rt::Ref<ICompositeResultPresentConf>& part : OrEmpty(composite->presentConfs)) {
    if (part.IsNull()) continue;
    const std::string name(part->AsObject().GetType().GetName());
    const auto controller = rt::Cast<CompositeCraftResultPresentControllerBase>(part->GetController());
    if (controller.IsNull())
      rt::LogError("无法找到和" + name + "相匹配的ResultPresenterController");
    else if (&controller->GetType() != &part->GetControllerType())
      rt::LogError("获取到的ResultPresenterController不是" + name + "所期望的：" +
                   std::string(part->GetControllerType().GetName()));
    else if (controller->CheckNeedsProcess(crafted))
      parts.push_back({controller, part});
  }
  Apply(parts, crafted).Forget();
  RunActions(entity, composite->actionsOnPresent);
}

rt::Task<> CompositeCraftResultPresentController::Apply(std::vector<Part> parts,
                                                        rt::Ref<CommonRecipeCraftResult> result) {
  // All begin at once, so that none of the ingredients is free for another craft meanwhile.
  std::vector<rt::Task<rt::Ref<rt::Object>>> preparations;
  for (const Part& part : parts) preparations.push_back(part.controller->PrepareResult(part.conf, result));
  for (size_t i = 0; i < parts.size(); ++i) parts[i].prepared = co_await preparations[i];
  preparations.clear();
  // Where the world or the entity has ended meanwhile, the ingredients stay saved.
  if (SimWorldMan::GetState() != LifeCycleState::Initialized || !Plainkit::IsValid(GetOwnerEntity())) co_return;
  for (const Part& part : parts) LogFailure([&] { part.controller->ProcessResult(part.conf, result, part.prepared); });
}

// ---- Entities

// The ingredients and the products of one craft. Products that have not taken their place go with it.
class GeneralEntityCraftResultPresentController::Exchange : public rt::Object {
 public:
  RT_LOCAL_OBJECT(Exchange)
  ~Exchange() override {
    for (const Product& product : products)
      if (Plainkit::IsValid(product.entity)) LogFailure([&] { product.entity->Destroy(true); });
  }
  struct Product {
    rt::Ref<SWEntity> entity;
    size_t index;  // among the result's records
  };
  std::vector<rt::Ref<SWEntity>> ingredients;
  std::vector<Product> products;
};

bool GeneralEntityCraftResultPresentController::CheckNeedsProcess(const Result& result) const {
  return HasAny<EntityRecipe>(result);
}

bool GeneralEntityCraftResultPresentController::IsConsuming(const rt::Ref<SWEntity>& entity) const {
  return std::ranges::any_of(_exchanges, [&](const rt::WeakRef<Exchange>& weak) {
    const rt::Ref<Exchange> exchange = weak.Lock();
    return exchange && std::ranges::find(exchange->ingredients, entity) != exchange->ingredients.end();
  });
}

rt::Task<rt::Ref<rt::Object>> GeneralEntityCraftResultPresentController::PrepareResult(Conf conf, Result result) {
  const bool takesPlaces = EnsureConf<GeneralEntityCraftResultPresenterConf>(conf)->syncInputParent;
  const auto inputs = Infos::OfKind<EntityRecipe::InputInfo>(result->GetInputInfo());
  const auto outputs = Infos::OfKind<EntityRecipe::OutputInfo>(result->GetOutputInfo());
  const auto exchange = rt::New<Exchange>();
  for (const auto& input : inputs) {
    const rt::Ref<SWEntity> ingredient = input->consume ? EntityMoves::FindEntity(input->instanceId) : nullptr;
    if (Plainkit::IsValid(ingredient)) exchange->ingredients.push_back(ingredient);
  }
  std::erase_if(_exchanges, [](const rt::WeakRef<Exchange>& weak) { return weak.Lock().IsNull(); });
  _exchanges.push_back(exchange);

  for (size_t i = 0; i < outputs.size(); ++i) {
    if (takesPlaces && i >= inputs.size()) {
      rt::Log(
          rt::Format("根据output.slotIndex取得的值{0}大于inputList.Count,跳过本次结果的生成", outputs[i]->slotIndex));
      continue;
    }
    EntitySpawnOptions options;
    options.disablePersistence = true;
    const rt::Ref<SWEntity> product = co_await SimWorldMan::GetEntitySpawner()->SpawnByIdAsync(
        OrEmpty(outputs[i]->entityId), OrEmpty(outputs[i]->variantId), options);
    // The spawner has told why, or the world has ended.
    if (!product) throw rt::OperationCanceledException();
    exchange->products.push_back({product, i});
  }
  // Somebody else has used an ingredient up meanwhile, or ended a product.
  if (!std::ranges::all_of(exchange->ingredients, Plainkit::IsValid) ||
      !std::ranges::all_of(exchange->products, Plainkit::IsValid, &Exchange::Product::entity))
    throw rt::OperationCanceledException();
  co_return exchange;
}

GeneralEntityCraftResultPresentController::TempInputInfo GeneralEntityCraftResultPresentController::Note(
    uint32_t instanceId, int32_t slotIndex) const {
  const rt::Ref<SWEntity> ingredient = EntityMoves::FindEntity(instanceId);
  // One that has gone by itself was in that slot of the crafting entity.
  if (!Plainkit::IsValid(ingredient))
    return {GetOwnerEntity(), slotIndex, GetOwnerEntity()->GetTransform()->GetPosition()};
  const EntityParentRefInfo link = ingredient->GetEntityData()->parentInfo;
  const rt::Vector3 position = ingredient->GetTransform()->GetPosition();
  const auto regulation = ingredient->entityConf->GetSection<TransformRegulationConf>();
  // What grows in a hand or in mid-air comes down. What grows on a tree stays there.
  const std::string state = OrEmpty(ingredient->GetEntityData()->GetCurrentState());
  const bool isLoose = state == EntityStates::Drag || state == EntityStates::Drop || state == EntityStates::Fall;
  return {EntityMoves::FindEntity(link.parentId), link.parentData.SlotIndex,
          regulation ? regulation->ReverseGetPosition(position) : position, isLoose};
}

void GeneralEntityCraftResultPresentController::Place(const rt::Ref<SWEntity>& product, const TempInputInfo& place) {
  const auto regulation = product->entityConf->GetSection<TransformRegulationConf>();
  product->GetTransform()->SetPosition(regulation ? regulation->GetPosition(place.position) : place.position);
  EntityTransformExtensions::SaveTransform(product);
  if (place.isLoose)
    DropFrom(product, product->GetTransform()->GetPosition());
  else
    Slots::EntityPlacementController::PutIntoOrOnto(product, place.parent, place.parentSlot);
}

void GeneralEntityCraftResultPresentController::ProcessResult(const Conf& conf, const Result& result,
                                                              const rt::Ref<rt::Object>& prepared) {
  const auto typed = EnsureConf<GeneralEntityCraftResultPresenterConf>(conf);
  const auto exchange = rt::Cast<Exchange>(prepared);
  if (!exchange) throw rt::InvalidCastException();
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  std::vector<TempInputInfo> places;
  for (const auto& input : Infos::OfKind<EntityRecipe::InputInfo>(result->GetInputInfo()))
    if (input->consume) places.push_back(Note(input->instanceId, input->slotIndex));
  const auto outputs = Infos::OfKind<EntityRecipe::OutputInfo>(result->GetOutputInfo());
  const std::vector<Exchange::Product> products = std::exchange(exchange->products, {});
  for (const Exchange::Product& product : products) {
    if (const auto saving = product.entity->GetController<EntityPersistenceController>())
      LogFailure([&] { saving->SetPaused(false); });
  }
  for (const rt::Ref<SWEntity>& ingredient : std::exchange(exchange->ingredients, {}))
    LogFailure([&] { ingredient->Destroy(true); });
  for (const auto& [product, index] : products) {
    TempInputInfo place{entity, outputs[index]->slotIndex, entity->GetTransform()->GetPosition()};
    auto lay = std::ranges::find_if(places, [&](const TempInputInfo& each) {
      return each.parent == entity && each.parentSlot == place.parentSlot;
    });
    if (typed->syncInputParent && index < places.size()) {
      place = places[index];
    } else if (lay != places.end()) {
      // A bowl leaves its content where that comes to lie.
      place.position = lay->position;
      places.erase(lay);
    }
    if (Plainkit::IsValid(product)) LogFailure([&] { Place(product, place); });
  }
  RunActions(entity, typed->onPresentResult);
}

// ---- Matter

namespace {

rt::Ref<Matters::EntityMattersController> FindContainers(uint32_t instanceId, int32_t containerIndex) {
  if (instanceId == 0) throw rt::ArgumentNullException("instanceId");
  if (containerIndex < 0) throw rt::ArgumentOutOfRangeException("containerIndex");
  const rt::Ref<SWEntity> entity = EntityMoves::FindEntity(instanceId);
  if (!Plainkit::IsValid(entity)) {
    rt::LogError(rt::Format("无法找到参与合成的实体：{0}", instanceId));
    return nullptr;
  }
  const auto controller = entity->GetController<Matters::EntityMattersController>();
  if (!controller) rt::LogError(rt::Format("实体：{0}没有EntityMattersController", instanceId));
  return controller;
}

}  // namespace

// What one craft is still to take.
class GeneralMatterCraftResultPresentController::Reservation : public rt::Object {
 public:
  RT_LOCAL_OBJECT(Reservation)
  std::vector<rt::Ref<MatterRecipe::InputInfo>> inputs;
};

bool GeneralMatterCraftResultPresentController::CheckNeedsProcess(const Result& result) const {
  return HasAny<MatterRecipe>(result);
}

int32_t GeneralMatterCraftResultPresentController::GetReserved(uint32_t instanceId, int32_t containerIndex) const {
  int32_t amount = 0;
  for (const rt::WeakRef<Reservation>& weak : _reservations)
    if (const rt::Ref<Reservation> reservation = weak.Lock())
      for (const auto& input : reservation->inputs)
        if (input->instanceId == instanceId && input->containerIndex == containerIndex) amount += input->dumpAmount;
  return amount;
}

rt::Task<rt::Ref<rt::Object>> GeneralMatterCraftResultPresentController::PrepareResult(Conf, Result result) {
  const auto reservation = rt::New<Reservation>();
  reservation->inputs = Infos::OfKind<MatterRecipe::InputInfo>(result->GetInputInfo());
  std::erase_if(_reservations, [](const rt::WeakRef<Reservation>& weak) { return weak.Lock().IsNull(); });
  _reservations.push_back(reservation);
  co_return reservation;
}

void GeneralMatterCraftResultPresentController::ProcessResult(const Conf& conf, const Result& result,
                                                              const rt::Ref<rt::Object>& prepared) {
  const auto typed = EnsureConf<GeneralMatterCraftResultPresenterConf>(conf);
  const auto reservation = rt::Cast<Reservation>(prepared);
  if (!reservation) throw rt::InvalidCastException();
  for (const auto& input : Infos::OfKind<MatterRecipe::InputInfo>(result->GetInputInfo())) {
    std::erase(reservation->inputs, input);
    const auto containers = FindContainers(input->instanceId, input->containerIndex);
    // Whoever hears of it may fail; the rest of the craft goes on.
    LogFailure([&] {
      if (containers && containers->TryDump(input->containerIndex, input->dumpAmount, true) != input->dumpAmount)
        rt::LogError(rt::Format("实体：{0}的matter容器：{1}无法移除要求的量：{2}", input->instanceId,
                                input->containerIndex, input->dumpAmount));
    });
  }
  for (const auto& output : Infos::OfKind<MatterRecipe::OutputInfo>(result->GetOutputInfo())) {
    const auto containers = FindContainers(output->instanceId, output->containerIndex);
    LogFailure([&] {
      if (containers &&
          containers->TryFill(output->containerIndex, output->matterId, output->fillAmount, true) != output->fillAmount)
        rt::LogError(rt::Format("实体：{0}的matter容器：{1}无法添加Id为{2}及目标的量：{3}", output->instanceId,
                                output->containerIndex, OrEmpty(output->matterId), output->fillAmount));
    });
  }
  RunActions(GetOwnerEntity(), typed->onPresentResult);
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
