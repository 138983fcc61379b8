#include "world/simworld/crafting/CompositeRecipe.h"
#include "world/simworld/crafting/CraftProgress.h"
#include "world/simworld/crafting/EntityRecipe.h"
#include "world/simworld/crafting/MatterRecipe.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/matter/MatterConf.h"
#include "world/simworld/tests/EntityWorld.h"

// What recipes find in the slots of a crafting entity. Nothing is consumed or made here.
namespace Kestrum::Nimbo::SimWorld::Crafting {
namespace {

using Matters::EntityMattersController;
using rt::New;
using rt::Ref;
using Lines = std::vector<std::string>;

// Knows every entity but green pears, and every matter.
struct Pantry : rt::Object, virtual IEntityProvider, virtual Matters::IMatterProvider {
  RT_LOCAL_OBJECT(Pantry, IEntityProvider, Matters::IMatterProvider)
  Ref<SWEntity> LoadEntity(std::string, std::string) override { return nullptr; }
  rt::Task<Ref<SWEntity>> LoadEntityAsync(std::string, std::string, rt::CancelToken) override { co_return nullptr; }
  Ref<EntitProviderInfo> GetInfo(const std::string& id, const std::string& variant) const override {
    return id == "pear" && variant == "green" ? nullptr : New<EntitProviderInfo>();
  }
  Ref<Matters::MatterConf> GetInfo(const RecordText&) const override { return New<Matters::MatterConf>(); }
};

template <class T, class F>
Ref<T> With(F fill) {
  auto record = New<T>();
  fill(*record);
  return record;
}

Ref<EntityRecipe::InputMatchSetting> AnyVariant() {
  return With<EntityRecipe::InputMatchSetting>(
      [](auto& setting) { setting.variantPolicy = EntityRecipe::VariantMatchingPolicy::Ignore; });
}

// An entry of a kind that no converter knows at first.
struct Wish : rt::Object, virtual ICommonRecipeInputOf<SWEntity, int, rt::Object> {
  RT_LOCAL_OBJECT(Wish, ICommonRecipeInput)
  using ICommonRecipeInputOf::GetResult;
  bool GetExactSlotIndexMatch() const override { return true; }
  bool GetResult(const Ref<SWEntity>&, int32_t, const std::vector<int>& data, Ref<rt::Object>&) const override {
    return data.size() == 2;
  }
};
struct WishConverter : CompositeInputConverter<Wish, int> {
  RT_LOCAL_OBJECT(WishConverter, ICompositeInputConverter)
  int ConvertEntity(const Ref<SWEntity>&) override { return 1; }
};

class Recipes : public testing::Test, protected Test::EntityWorld {
 protected:
  Recipes() {
    auto pantry = New<Pantry>();
    SimWorldMan::SetInstance(Ref<IEntityProvider>(pantry));
    SimWorldMan::SetInstance(Ref<Matters::IMatterProvider>(pantry));
  }
  static Ref<SWEntity> Make(const char* id, const char* variant = "") {
    auto entity = MakeAsleep(id);
    entity->SetIdentity(id, variant);
    return Wake(entity);
  }
  // A jug with containers of ten units each.
  static Ref<SWEntity> MakeJug(std::vector<std::pair<const char*, int>> content) {
    auto group = New<Matters::MatterContainerGroupConf>();
    for (size_t i = 0; i < content.size(); ++i) {
      auto container = New<Matters::MatterContainerConf>();
      container->filter = New<Matters::MatterFilterConf>();
      container->capacity = 10;
      group->containers->push_back(container);
    }
    auto jug = MakeAsleep("jug");
    jug->entityConf->AddSection(group);
    Wake(jug);
    int32_t index = 0;
    for (auto [matter, amount] : content)
      jug->GetController<EntityMattersController>()->TryFill(index++, matter, amount, false);
    return jug;
  }
  Ref<CommonRecipeCraftResult> Try(const Ref<CompositeRecipe>& recipe, const std::vector<SlotEntities>& slots,
                                   const Ref<RecipeOptions>& options = nullptr) {
    return recipe->GetResult(source, slots, options);
  }

  Ref<SWEntity> source = Make("pot");
};

std::string ToText(const Ref<CommonRecipeCraftResult>& result) {
  if (!result) return "no";
  std::string text = "yes";
  for (const auto& info : result->GetInputInfo()) {
    if (auto entity = rt::Cast<EntityRecipe::InputInfo>(info))
      text += fmt::format(" {}@{}", entity->consume ? "eats" : "sees", entity->slotIndex);
    if (auto matter = rt::Cast<MatterRecipe::InputInfo>(info))
      text += fmt::format(" pours {} from {}", matter->dumpAmount, matter->containerIndex);
  }
  for (const auto& info : result->GetOutputInfo()) {
    if (auto entity = rt::Cast<EntityRecipe::OutputInfo>(info))
      text += fmt::format(" makes {} {}@{}", OrEmpty(entity->entityId), OrEmpty(entity->variantId), entity->slotIndex);
    if (auto matter = rt::Cast<MatterRecipe::OutputInfo>(info))
      text +=
          fmt::format(" fills {} {} into {}", matter->fillAmount, OrEmpty(matter->matterId), matter->containerIndex);
  }
  return text;
}

TEST_F(Recipes, TurnMatterIntoMatter) {
  auto recipe = New<CompositeRecipe>();
  auto milk = With<MatterRecipeInput>([](auto& entry) {
    entry.required = true;
    entry.matterId = "milk";
    entry.dumpAmount = 3;
  });
  auto cheese = With<MatterRecipeOutput>([](auto& entry) {
    entry.matterId = "cheese";
    entry.fillAmount = 1;
  });
  recipe->AddInput(milk);
  recipe->AddOutput(cheese);
  recipe->SetCraftTime(2);
  auto jug = MakeJug({{"tea", 9}, {"milk", 4}}), bowl = MakeJug({{"milk", 1}, {"cheese", 5}});
  auto options = New<RecipeOptions>();
  options->outputSlotMappings = {New<RecipeOptions::SlotMapping>(1, 0)};
  auto result = Try(recipe, {{source, jug}, {bowl}}, options);
  EXPECT_EQ(ToText(result), "yes pours 3 from 1 fills 1 cheese into 1") << "the pot holds no matter";
  auto oven = New<CommonActionsCraftProgressConf>();
  oven->fallbackCraftTime = 5;
  EXPECT_EQ(CraftProgressControllerBase::GetCraftTimeFromResult(oven, result), 2);
  result->SetCraftTime(0);
  EXPECT_EQ(CraftProgressControllerBase::GetCraftTimeFromResult(oven, result), 5) << "the recipe names none";
  EXPECT_EQ(rt::Cast<MatterRecipe::InputInfo>(result->GetInputInfo()[0])->instanceId, jug->GetInstanceId());
  EXPECT_EQ(rt::Cast<MatterRecipe::OutputInfo>(result->GetOutputInfo()[0])->instanceId, bowl->GetInstanceId());

  // The jug has less now.
  jug->GetController<EntityMattersController>()->TryDump(1, 2, true);
  EXPECT_EQ(ToText(Try(recipe, {{jug}, {bowl}}, options)), "no");
  milk->fullAmountDump = true;
  EXPECT_EQ(ToText(Try(recipe, {{jug}, {bowl}}, options)), "yes pours 2 from 1 fills 1 cheese into 1");
  cheese->fillAmount = 6;
  EXPECT_EQ(ToText(Try(recipe, {{jug}, {bowl}}, options)), "no") << "there is room for five";
  cheese->fullAmountFill = true;
  EXPECT_EQ(ToText(Try(recipe, {{jug}, {bowl}}, options)), "no");
  bowl->GetController<EntityMattersController>()->TryDump(1, 5, true);
  EXPECT_EQ(ToText(Try(recipe, {{jug}, {bowl}}, options)), "yes pours 2 from 1 fills 10 cheese into 1");
  milk->matchSetting = New<MatterRecipe::MatchSetting>();
  milk->matchSetting->matchMethod = MatterRecipe::MatchMethod::ByIndex;
  milk->required = false;
  EXPECT_EQ(ToText(Try(recipe, {{jug}, {bowl}}, options)), "no") << "the first container decides";
  milk->matchSetting->containerIndex = 7;
  EXPECT_EQ(ToText(Try(recipe, {{jug}, {bowl}}, options)), "yes fills 10 cheese into 1");
  milk->matterId.reset();
  milk->matchSetting = nullptr;
  EXPECT_EQ(ToText(Try(recipe, {{jug}, {bowl}}, options)), "yes fills 10 cheese into 1");
  EXPECT_TRUE(log.Contains("MatterRecipeInfo的matterId未填写"));
}

TEST_F(Recipes, CountOnTheRoomThatTheirInputsLeave) {
  auto makeOfThree = [](const char* from, const char* to, int amount) {
    auto recipe = New<CompositeRecipe>();
    recipe->AddInput(With<MatterRecipeInput>([=](auto& entry) {
      entry.matterId = from;
      entry.dumpAmount = 3;
    }));
    recipe->AddOutput(With<MatterRecipeOutput>([=](auto& entry) {
      entry.matterId = to;
      entry.fillAmount = amount;
    }));
    return recipe;
  };
  EXPECT_EQ(ToText(Try(makeOfThree("dough", "dough", 4), {{MakeJug({{"dough", 9}})}})),
            "yes pours 3 from 0 fills 4 dough into 0");

  // Milk becomes butter in its bowl, if all of it does.
  auto churn = makeOfThree("milk", "butter", 1);
  EXPECT_EQ(ToText(Try(churn, {{MakeJug({{"milk", 3}})}})), "yes pours 3 from 0 fills 1 butter into 0");
  EXPECT_EQ(ToText(Try(churn, {{MakeJug({{"milk", 4}})}})), "no");
}

TEST_F(Recipes, InputsLookForEntities) {
  const SlotEntities none, apple = {Make("apple", "red")}, fruit = {Make("pear"), apple[0]};
  struct {
    const char* name;
    std::function<void(EntityRecipeInput&)> change;
    SlotEntities slot;
    const char* result;
  } rows[] = {
      {"there", [](auto&) {}, fruit, "yes eats@0"},
      {"missing", [](auto&) {}, none, "no"},
      {"kept", [](auto& e) { e.keepItem = true; }, apple, "yes sees@0"},
      {"not required", [](auto& e) { e.required = false; }, none, "yes"},
      {"empty will do", [](auto& e) { e.successOnEmpty = true; }, none, "yes"},
      {"one too many", [](auto& e) { e.failOnMany = true; }, fruit, "no"},
      {"no id", [](auto& e) { e.entityId.reset(); }, apple, "no"},
      {"no match setting", [](auto& e) { e.matchSetting = nullptr; }, apple, "yes eats@0"},
      {"same variant",
       [](auto& e) {
         e.matchSetting->variantPolicy = {};
         e.matchSetting->variantId = "red";
       },
       apple, "yes eats@0"},
      {"other variant", [](auto& e) { e.matchSetting->variantPolicy = {}; }, apple, "no"},
      {"any variant but",
       [](auto& e) {
         e.matchSetting->variantPolicy = EntityRecipe::VariantMatchingPolicy::Except;
         e.matchSetting->variantId = "red";
       },
       apple, "no"},
      {"unknown policy", [](auto& e) { e.matchSetting->variantPolicy = EntityRecipe::VariantMatchingPolicy(9); }, apple,
       "no"},
  };
  for (const auto& row : rows) {
    auto entry = With<EntityRecipeInput>([](auto& e) {
      e.required = true;
      e.entityId = "apple";
      e.matchSetting = AnyVariant();
    });
    row.change(*entry);
    auto recipe = New<CompositeRecipe>();
    recipe->AddInput(entry);
    EXPECT_EQ(ToText(Try(recipe, {row.slot})), row.result) << row.name;
    // One that may look everywhere finds it in the second slot, also if it could do without.
    entry->exactSlotIndexMatch = false;
    for (const bool required : {true, false}) {
      entry->required = required;
      if (row.result == std::string("yes eats@0"))
        EXPECT_EQ(ToText(Try(recipe, {none, row.slot})), "yes eats@1") << row.name << required;
    }
  }
}

TEST_F(Recipes, OutputsTakeTheVariantOfAnInput) {
  auto recipe = New<CompositeRecipe>();
  recipe->AddInput(With<EntityRecipeInput>([](auto& e) {
    e.entityId = "apple";
    e.matchSetting = AnyVariant();
  }));
  auto output = With<EntityRecipeOutput>([](auto& e) {
    e.outputEntityId = "pear";
    e.outputVariantId = "plain";
  });
  recipe->AddOutput(output);
  const SlotEntities red = {Make("apple", "red")}, green = {Make("apple", "green")};
  EXPECT_EQ(ToText(Try(recipe, {red})), "yes eats@0 makes pear plain@0");
  output->matchInputVariantId = true;
  EXPECT_EQ(ToText(Try(recipe, {red})), "yes eats@0 makes pear red@0");
  EXPECT_EQ(ToText(Try(recipe, {green})), "no");
  output->forceSpawn = true;
  EXPECT_EQ(ToText(Try(recipe, {green})), "yes eats@0 makes pear plain@0");
  output->inputSlotIndexToMatch = 1;
  EXPECT_EQ(ToText(Try(recipe, {red})), "no");
  EXPECT_TRUE(log.Contains("inputDataList的数量小于inputSlotIndexToMatch设置的值"));
  // Others that the recipe could do without are not there.
  rt::Cast<EntityRecipeInput>(recipe->GetInputEntries()[0])->exactSlotIndexMatch = false;
  EXPECT_EQ(ToText(Try(recipe, {{}, red})), "yes eats@1 makes pear red@0");
}

TEST_F(Recipes, OddOnesGiveAnAnswerOrAnError) {
  auto recipe = New<CompositeRecipe>();
  EXPECT_EQ(ToText(Try(recipe, {})), "no") << "without slots";
  EXPECT_EQ(ToText(Try(recipe, {{}})), "yes") << "without entries";
  EXPECT_THROW(recipe->GetResult(Ref<rt::Object>(source), std::vector<rt::Box>(1), nullptr), rt::NotSupportedException);

  recipe->AddInput(New<EntityRecipeInput>());
  recipe->AddInput(New<EntityRecipeInput>());
  EXPECT_EQ(ToText(Try(recipe, {{}})), "no");
  EXPECT_TRUE(log.Contains("提供的inputSlot数量不足以进行合成。"));
  auto options = New<RecipeOptions>();
  options->inputSlotMappings = {New<RecipeOptions::SlotMapping>(-1, 1)};
  EXPECT_EQ(ToText(Try(recipe, {{}, {}}, options)), "no");

  recipe = New<CompositeRecipe>();
  recipe->AddInput(New<Wish>());
  EXPECT_EQ(ToText(Try(recipe, {{source, source}})), "no");
  EXPECT_TRUE(log.Contains("没有可以处理"));
  CompositeRecipe::RegisterConverter(New<WishConverter>());
  EXPECT_EQ(ToText(Try(recipe, {{source, source}})), "yes");
  EXPECT_THROW(CompositeRecipe::RegisterConverter(nullptr), rt::ArgumentNullException);
  recipe->AddOutput(nullptr);
  EXPECT_EQ(ToText(Try(recipe, {{source, source}})), "no");

  EXPECT_TRUE(New<CompositeRecipeGroupAssetRef>()->GetRecipes().empty());
  EXPECT_TRUE(New<MatterRecipeGroupAssetRef>()->GetRecipes().empty());
  int32_t index = 0;
  options->inputSlotMappings = {New<RecipeOptions::SlotMapping>(1, 0), nullptr, New<RecipeOptions::SlotMapping>(3, -1)};
  EXPECT_EQ(RecipeUtil::GetMappedInputSlotIndex(options, index, 4, 0), 1);
  index = 2;
  EXPECT_EQ(RecipeUtil::GetMappedInputSlotIndex(options, index, 4, 0), 3);
  index = 4;
  EXPECT_EQ(RecipeUtil::GetMappedInputSlotIndex(options, index, 4, 0), -1);
  EXPECT_EQ(RecipeUtil::GetMappedInputSlotIndex(nullptr, index, 4, 0), -2);
}

TEST_F(Recipes, OfOneKindReadTheirOwnData) {
  auto recipe = New<EntityRecipe>();
  auto input = With<EntityRecipeInput>([](auto& e) {
    e.exactSlotIndexMatch = false;
    e.required = true;
    e.entityId = "apple";
    e.matchSetting = AnyVariant();
  });
  recipe->AddInput(input);
  recipe->AddInput(With<EntityRecipeInput>([](auto& e) { e.required = true; }));
  const std::vector<SlotEntities> slots = {{}, {Make("apple")}};
  EXPECT_FALSE(recipe->GetResult(source, slots, nullptr)) << "the second entry counts too";
  recipe = New<EntityRecipe>();
  recipe->AddInput(input);
  recipe->AddOutput(New<EntityRecipeOutput>());
  Ref<EntityRecipeCraftResult> result = recipe->GetResult(source, slots, nullptr);
  ASSERT_TRUE(result);
  EXPECT_EQ(result->inputInfo.at(0)->slotIndex, 1);
  EXPECT_EQ(result->outputInfo.size(), 1u);
  const Ref<rt::Object> any = source;
  EXPECT_EQ(recipe->GetResult(any, std::vector<rt::Box>(slots.begin(), slots.end()), nullptr)->GetInputInfo().size(),
            1u);
  EXPECT_THROW(recipe->GetResult(any, std::vector<rt::Box>{5}, nullptr), rt::NotSupportedException);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Crafting
