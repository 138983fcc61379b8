/*
 * Decides whether the matter held by the entities of a slot satisfies a recipe's entries, and
 * records what a craft would take out or put in. Each entity comes as a MatterRecipeCraftInfo,
 * whose container list is read once when it is built. Input and output entries both search these
 * through FindContainer and differ in the check they hand it. Inputs have to be matched before
 * outputs, since an output takes account of what they remove from its container.
 */
#include "world/simworld/crafting/MatterRecipe.h"

#include <algorithm>
#include <optional>

#include "engine/core/Log.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

RT_CLASS(MatterRecipeCraftInfo, RT_FIELD(entity), RT_FIELD(ctrl), RT_FIELD(containers));
RT_CLASS(MatterRecipe, RT_BASES(MatterRecipe::CommonRecipeBaseOf), STOWBIN_RECORD);
RT_CLASS(MatterRecipe::MatchSetting, STOWBIN_RECORD, STOWBIN_FIELD(0, matchMethod), STOWBIN_FIELD(1, containerIndex));
RT_CLASS(MatterRecipe::InputInfo, STOWBIN_RECORD, STOWBIN_FIELD(0, instanceId), STOWBIN_FIELD(1, containerIndex),
         STOWBIN_FIELD(2, dumpAmount));
RT_CLASS(MatterRecipe::OutputInfo, STOWBIN_RECORD, STOWBIN_FIELD(0, instanceId), STOWBIN_FIELD(1, matterId),
         STOWBIN_FIELD(2, containerIndex), STOWBIN_FIELD(3, fillAmount));
RT_CLASS(MatterRecipeCraftResult, RT_BASES(MatterRecipeCraftResult::CommonRecipeCraftResultOf));
RT_CLASS(MatterRecipeSlot, RT_BASES(ICommonRecipeSlot), STOWBIN_FIELD(0, exactSlotIndexMatch));
// Numbers start at 1 here and in the output, as the base slot's exactSlotIndexMatch holds 0.
RT_CLASS(MatterRecipeInput, RT_BASES(MatterRecipeSlot, ICommonRecipeInput), STOWBIN_RECORD,
         STOWBIN_TAG(ICommonRecipeInput, 1), STOWBIN_FIELD(1, required), STOWBIN_FIELD(2, successOnContainerEmpty),
         STOWBIN_FIELD(3, matterId), STOWBIN_FIELD(4, matchSetting), STOWBIN_FIELD(5, fullAmountDump),
         STOWBIN_FIELD(6, dumpAmount));
RT_CLASS(MatterRecipeOutput, RT_BASES(MatterRecipeSlot, ICommonRecipeOutput), STOWBIN_RECORD,
         STOWBIN_TAG(ICommonRecipeOutput, 1), STOWBIN_FIELD(1, matterId), STOWBIN_FIELD(2, matchSetting),
         STOWBIN_FIELD(3, fullAmountFill), STOWBIN_FIELD(4, fillAmount));
RT_CLASS(IMatterRecipeGroup, RT_BASES(ICommonRecipeGroup));
RT_CLASS(MatterRecipeGroupAssetRef, RT_BASES(MatterRecipeGroupAssetRef::RecipeGroupAssetRef));

namespace {

// Asks the containers that the setting names. Returns none where no container decides.
template <class F>
std::optional<bool> FindContainer(const std::vector<MatterRecipeCraftInfo>& infos,
                                  const rt::Ref<MatterRecipe::MatchSetting>& setting, F passes) {
  const bool byIndex = setting && setting->matchMethod == MatterRecipe::MatchMethod::ByIndex;
  for (const MatterRecipeCraftInfo& info : infos) {
    if (!Plainkit::IsValid(info.entity)) continue;
    if (byIndex) {
      const int32_t index = setting->containerIndex;
      // The first valid entity that has this index decides, and later ones are not asked. For
      // index 2, an entity with two containers is passed over and one with three decides.
      if (index >= 0 && index < std::ssize(info.containers)) return passes(info, info.containers[index]);
    } else if (std::ranges::any_of(info.containers, [&](const auto& container) { return passes(info, container); })) {
      return true;
    }
  }
  return std::nullopt;
}

// Returns how much the inputs take out of the container.
int32_t GetTaken(const Matters::MatterContainerInfo& container, const RecipeInfos& inputs) {
  int32_t taken = 0;
  // Several inputs may draw on one container: 3 and 2 taken from it count as 5. Records of other
  // kinds drop out in the cast.
  for (const auto& input : CommonRecipeCraftResult::OfKind<MatterRecipe::InputInfo>(inputs))
    if (input->instanceId == container.entityInstanceId && input->containerIndex == container.containerIndex)
      taken += input->dumpAmount;
  return taken;
}

}  // namespace

MatterRecipeCraftInfo::MatterRecipeCraftInfo(rt::Ref<SWEntity> entity, rt::Ref<Matters::EntityMattersController> ctrl)
    : entity(std::move(entity)), ctrl(std::move(ctrl)) {
  // Goes through this-> because the parameter of the same name has been moved from. The controller
  // must not be null. List positions equal container indexes, which the by-index search relies on.
  for (int32_t i = 0; i < this->ctrl->GetContainersCount(); ++i) containers.push_back(this->ctrl->GetInfo(i));
}

bool MatterRecipeInput::GetResult(const rt::Ref<SWEntity>& source, int32_t,
                                  const std::vector<MatterRecipeCraftInfo>& infos, rt::Ref<Info>& info) const {
  info = nullptr;
  const auto decided =
      FindContainer(infos, matchSetting, [&](auto&, const auto& container) { return Passes(source, container, info); });
  // An undecided search satisfies an optional entry without a record, so nothing is taken for it.
  return decided.value_or(!required);
}

bool MatterRecipeInput::Passes(const rt::Ref<SWEntity>& source, const Matters::MatterContainerInfo& container,
                               rt::Ref<Info>& info) const {
  // Succeeds without a record and before matterId is checked, so an entry met by an empty
  // container needs no matterId. It also ends the search of this slot, even if a later container
  // holds the matter.
  if (successOnContainerEmpty && (!container.matterId || container.amount <= 0)) return true;
  if (OrEmpty(matterId).empty()) return rt::LogError("MatterRecipeInfo的matterId未填写", source.GetObject()), false;
  if (container.matterId != matterId) return false;
  // With 10 wanted and 4 held, the container is refused unless fullAmountDump is set; then the
  // minimum below records 4.
  if (container.amount < dumpAmount && !fullAmountDump) return false;
  info = rt::New<Info>();
  info->instanceId = container.entityInstanceId;
  info->containerIndex = container.containerIndex;
  // Whoever presents the result takes all of it or nothing.
  info->dumpAmount = std::min(dumpAmount, container.amount);
  return true;
}

bool MatterRecipeOutput::GetResult(const rt::Ref<SWEntity>& source, int32_t,
                                   const std::vector<MatterRecipeCraftInfo>& infos, const RecipeInfos& inputs,
                                   rt::Ref<Info>& info) const {
  info = nullptr;
  if (OrEmpty(matterId).empty()) return rt::LogError("MatterRecipeOutput的matterId未填写", source.GetObject()), false;
  auto passes = [&](const MatterRecipeCraftInfo& owner, const Matters::MatterContainerInfo& container) {
    // All of it goes in or nothing, and then the inputs would be lost.
    const int32_t amount = fullAmountFill ? container.capacity : fillAmount;
    // The inputs are only recorded so far, not yet taken out, so their total for this container is
    // passed along.
    const int64_t room = owner.ctrl->GetRoom(container.containerIndex, matterId, GetTaken(container, inputs));
    // An amount of 0 still needs room for 1, so a full container is refused.
    if (room < std::max(amount, 1)) return false;
    info = rt::New<Info>();
    info->instanceId = container.entityInstanceId;
    info->matterId = matterId;
    info->containerIndex = container.containerIndex;
    info->fillAmount = amount;
    return true;
  };
  // An output has no optional form: it fails when no container decides.
  return FindContainer(infos, matchSetting, passes).value_or(false);
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
