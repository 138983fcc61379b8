#include "world/simworld/crafting/CompositeRecipe.h"

#include "engine/core/Module.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "world/simworld/crafting/CraftPresenters.h"
#include "world/simworld/crafting/EntityRecipe.h"
#include "world/simworld/crafting/MatterRecipe.h"
#include "world/simworld/crafting/internal/MatchEntries.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

RT_CLASS(CompositeRecipe, RT_BASES(ICommonRecipe), STOWBIN_RECORD, STOWBIN_FIELD(0, _inputEntires).With(Stowbin::Array),
         STOWBIN_FIELD(1, _outputEntries).With(Stowbin::Array), STOWBIN_FIELD(2, _craftTime));
RT_CLASS(ICompositeInputConverter);
// The tags: 0 CompositeRecipeGroup, 1 CompositeRecipeGroupAssetRef.
RT_CLASS(ICompositeRecipeGroup, RT_BASES(ICommonRecipeGroup), RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(CompositeRecipeGroup, RT_BASES(ICompositeRecipeGroup), STOWBIN_RECORD, STOWBIN_TAG(ICompositeRecipeGroup, 0),
         STOWBIN_FIELD(0, _recipes).With(Stowbin::Array));
RT_CLASS(CompositeRecipeGroupAssetRef, RT_BASES(ICompositeRecipeGroup), STOWBIN_RECORD,
         STOWBIN_TAG(ICompositeRecipeGroup, 1), STOWBIN_FIELD(0, _asset));
RT_CLASS(CompositeRecipeGroupAsset, RT_BASES(rt::DataAsset, ICommonRecipeGroup, IPackedRecords, rt::ISaveCallbacks),
         RT_FIELD(_records).As("_recipes").Hidden().With(rt::Serialized).With(rt::ByReference),
         RT_FIELD(_serializeCtx).Hidden().With(rt::Serialized).With(rt::ByReference));

namespace {

// Entity entries look at the entities themselves.
class EntityRecipeInputConverter : public CompositeInputConverter<EntityRecipeSlot, rt::Ref<SWEntity>> {
 public:
  RT_LOCAL_OBJECT(EntityRecipeInputConverter, ICompositeInputConverter)
  rt::Ref<SWEntity> ConvertEntity(const rt::Ref<SWEntity>& entity) override { return entity; }
};

class MatterRecipeSlotConverter : public CompositeInputConverter<MatterRecipeSlot, MatterRecipeCraftInfo> {
 public:
  RT_LOCAL_OBJECT(MatterRecipeSlotConverter, ICompositeInputConverter)
  MatterRecipeCraftInfo ConvertEntity(const rt::Ref<SWEntity>& entity) override {
    auto controller = entity ? entity->GetController<Matters::EntityMattersController>() : nullptr;
    return controller ? MatterRecipeCraftInfo(entity, controller) : MatterRecipeCraftInfo();
  }
  // Leaves out what another craft of the source is about to take.
  rt::Box Convert(const rt::Ref<SWEntity>& source, const SlotEntities& slotEntities) override {
    rt::Box list = CompositeInputConverter::Convert(source, slotEntities);
    const auto presenter = source->GetController<GeneralMatterCraftResultPresentController>();
    if (!presenter) return list;
    for (MatterRecipeCraftInfo& info : *list.TryGet<std::vector<MatterRecipeCraftInfo>>()) {
      for (Matters::MatterContainerInfo& container : info.containers) {
        const int32_t reserved = presenter->GetReserved(container.entityInstanceId, container.containerIndex);
        container.amount -= reserved;
        if (reserved > 0 && container.amount <= 0) container.matterId = std::nullopt;
      }
    }
    return list;
  }
};

// In the order in which they are asked.
std::vector<rt::Ref<ICompositeInputConverter>>& GetConverters() {
  static std::vector<rt::Ref<ICompositeInputConverter>> converters = {rt::New<EntityRecipeInputConverter>(),
                                                                      rt::New<MatterRecipeSlotConverter>()};
  return converters;
}
const rt::StateReset reset([] { GetConverters().resize(2); });

rt::Ref<ICompositeInputConverter> GetConverter(const rt::Ref<ICommonRecipeSlot>& entry) {
  for (const auto& converter : std::vector(GetConverters()))
    if (converter->Convertable(entry)) return converter;
  rt::LogError("没有可以处理" + std::string(entry->AsObject().GetType().GetFullName()) + "的Converter");
  return nullptr;
}

template <class T>
void Append(RecordList<rt::Ref<T>>& list, rt::Ref<T> item) {
  if (!list) list.emplace();
  list->push_back(std::move(item));
}

const std::string kEmbedded = "embedded";

}  // namespace

void CompositeRecipe::AddInput(rt::Ref<ICommonRecipeInput> entry) { Append(_inputEntires, std::move(entry)); }
void CompositeRecipe::AddOutput(rt::Ref<ICommonRecipeOutput> entry) { Append(_outputEntries, std::move(entry)); }

rt::Ref<CommonRecipeCraftResult> CompositeRecipe::GetResult(const rt::Ref<SWEntity>& source,
                                                            const std::vector<SlotEntities>& slots,
                                                            const rt::Ref<RecipeOptions>& options) const {
  auto prepare = [&](const rt::Ref<ICommonRecipeSlot>& entry) -> ShowSlot {
    const rt::Ref<ICompositeInputConverter> converter = GetConverter(entry);
    if (!converter) return nullptr;
    return [&, converter](int32_t slotIndex, const auto& look) {
      struct Loan {
        ICompositeInputConverter& converter;
        rt::Box data;
        ~Loan() {
          rt::Guarded([&] { converter.Release(std::move(data)); });
        }
      } loan{*converter, converter->Convert(source, slots[slotIndex])};
      return look(loan.data);
    };
  };
  auto report = [&](const char* kind) {
    rt::LogError(rt::Format("当前entity:{0}提供的{1}数量不足以进行合成。", source, kind), source.GetObject());
  };
  RecipeInfos inputs, outputs;
  if (!MatchRecipe(*this, source, {int32_t(slots.size()), options, prepare, report}, inputs, outputs)) return nullptr;
  auto result = rt::New<CommonRecipeCraftResult>();
  result->SetInputInfo(std::move(inputs));
  result->SetOutputInfo(std::move(outputs));
  result->SetCraftTime(_craftTime);
  return result;
}

rt::Ref<ICommonRecipeCraftResult> CompositeRecipe::GetResult(const rt::Ref<rt::Object>&, const std::vector<rt::Box>&,
                                                             const rt::Ref<RecipeOptions>&) const {
  throw rt::NotSupportedException();
}

void CompositeRecipe::RegisterConverter(rt::Ref<ICompositeInputConverter> converter) {
  if (!converter) throw rt::ArgumentNullException("converter");
  auto& converters = GetConverters();
  if (std::ranges::find(converters, converter) == converters.end()) converters.push_back(std::move(converter));
}

void CompositeRecipe::ForgetConvertersOfGames() {
  std::erase_if(GetConverters(), [](const auto& converter) { return converter->AsObject().GetType().IsUnloadable(); });
}

const std::string& CompositeRecipeGroup::GetName() const { return kEmbedded; }
void CompositeRecipeGroup::Add(rt::Ref<CompositeRecipe> recipe) { Append(_recipes, std::move(recipe)); }

const std::string& CompositeRecipeGroupAssetRef::GetName() const { return kEmbedded; }
std::vector<rt::Ref<CompositeRecipe>> CompositeRecipeGroupAssetRef::GetRecipes() const {
  return _asset ? _asset->GetRecipes() : std::vector<rt::Ref<CompositeRecipe>>();
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
