#include "engine/core/Describe.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/content/SceneWriter.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "saving/stowbin-hybrid/UnloadableUnionFormatter.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/entity/DataDriven.h"
#include "world/simworld/entity/SWEntity.h"

// How an entity comes by its records, and the records by their controllers.
namespace Kestrum::Nimbo::SimWorld::Test {

namespace Fields = Stowbin::SceneObjectFormatting;
using rt::New;
using rt::Ref;

class BellController : public EntityControllerBase {
  RT_OBJECT(BellController)
  explicit BellController(Ref<SWEntity> entity) : EntityControllerBase(std::move(entity)) {}
};
// Exists so that a controller can be registered under its base type while its own type is a
// different one.
class LoudBellController : public BellController {
  RT_OBJECT(LoudBellController)
  explicit LoudBellController(Ref<SWEntity> entity) : BellController(std::move(entity)) {}
};

// Makes no controller without a sound.
class BellConf : public EntityConfCreateController<BellController>,
                 public virtual ICreateEntityControllerAndMap,
                 public virtual IEntityMember,
                 public virtual IDataDriven {
  RT_OBJECT(BellConf)
  RecordText sound;
  // Points at a scene object outside the record, so a copied entity must have it redirected to the
  // copy's own child.
  Ref<rt::Transform> clapper;
  // Entries may be null; the first test analyses a list that holds one.
  std::vector<Ref<BellConf>> inner;
  // Set by SetEntity and left out of the stored fields below, so it is never read from text or
  // from the pack.
  Ref<SWEntity> entity;

  const rt::Type& GetBaseControllerType() const override { return EntityControllerBase::StaticType(); }
  Ref<EntityControllerBase> Create(Ref<SWEntity> owner) override {
    // Null means no controller yet, not an error: the record keeps its entity and can be analysed
    // again later.
    return sound ? New<BellController>(owner) : nullptr;
  }
  void SetEntity(Ref<SWEntity> owner) override { entity = owner; }
  // Handing over the inner records makes the analysis reach them too, which is how a nested record
  // gets a controller without being passed in itself.
  void MembersToDrive(DrivenMembers& members) override { members.Add(inner); }
};

// Creates nothing itself, so a controller gets in only through SetController, whose rules the
// first test checks on it.
class FirmConf : public CreateEntityControllerBase<BellController> {
  RT_OBJECT(FirmConf)
  Ref<EntityControllerBase> Create(Ref<SWEntity>) override { return nullptr; }
};

class Pack : public rt::Object, public Fields::IStowbinDataLibrary {
  RT_LOCAL_OBJECT(Pack, Fields::IStowbinDataLibrary)
  Fields::DataMap GetData(const std::string& key) override { return entries[key]; }
  // Filled directly by MoveToPack in the last test, then read back by key through GetData.
  PackEntries entries;
};

#define TEST_CLASS(Name, ...) RT_CLASS(Name, __VA_ARGS__)
TEST_CLASS(BellController, RT_BASES(EntityControllerBase));
TEST_CLASS(LoudBellController, RT_BASES(BellController));
// The numbers identify the stored fields, so a field that has to survive saving needs an entry
// here.
TEST_CLASS(BellConf,
           RT_BASES(EntityConfCreateController<BellController>, ICreateEntityControllerAndMap, IEntityMember,
                    IDataDriven),
           STOWBIN_RECORD, STOWBIN_FIELD(0, sound), STOWBIN_FIELD(1, clapper), STOWBIN_FIELD(2, inner));
TEST_CLASS(FirmConf, STOWBIN_RECORD);

namespace {

// "Type: message" of what the call throws, or "".
template <class F>
std::string ErrorOf(F call) {
  try {
    call();
  } catch (const rt::ArgumentException& error) {
    // Argument errors are reported by parameter name instead of message, so a null owner gives
    // "ArgumentNullException: entity".
    return std::string(error.GetTypeName()) + ": " + error.GetParamName();
  } catch (const rt::Exception& error) {
    return std::string(error.GetTypeName()) + ": " + error.GetMessage();
  }
  return "";
}

class EntityAssembly : public testing::Test {
 protected:
  EntityAssembly() {
    const uint16_t group = 7, tag = 300;
    Stowbin::Hybrid::UnloadableUnionFormatterOf<IEntityConfSection>().RegisterTypes(group,
                                                                                    {{tag, &BellConf::StaticType()}});
  }
  ~EntityAssembly() override {
    // Runs before the members are destroyed, so the loop and the log still exist while the entity
    // is torn down.
    rt::DestroyImmediate(object);
    Stowbin::Hybrid::UnloadableUnionFormatterOf<IEntityConfSection>().UnRegisterTypes(7);
  }
  static Ref<rt::SceneObject> Read(const std::string& text) {
    // Returns only the first object read; at() throws if the text yielded none.
    return rt::SceneReader(rt::ContentText(text, "tower.template"), nullptr).ReadObjects().at(0);
  }
  // Gives null both when the entity has no conf and when the conf has no such section, so callers
  // can't tell the two apart.
  static Ref<BellConf> BellOf(const Ref<rt::SceneObject>& tower) {
    const Ref<EntityConf> conf = tower->GetComponent<SWEntity>()->entityConf;
    return conf ? conf->GetSection<BellConf>() : nullptr;
  }
  static std::string ToText(const Ref<rt::SceneObject>& tower) {
    const Ref<BellConf> bell = BellOf(tower);
    if (!bell) return "no bell";
    // Compares with the first child of this very tower, so a copy still pointing at its source's
    // clapper reads "foreign".
    return OrEmpty(bell->sound) + " " + (bell->clapper == tower->GetTransform()->GetChild(0) ? "own" : "foreign") +
           " clapper, " + std::to_string(bell->inner.size()) + " inner";
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<rt::SceneObject> object = New<rt::SceneObject>("tower");
  // Must stay below object, since members are initialised in declaration order and this one uses
  // it.
  Ref<SWEntity> entity = object->AddComponent<SWEntity>();
};

TEST_F(EntityAssembly, RecordsOfOneControllerClassShareIt) {
  auto first = New<BellConf>(), second = New<BellConf>(), inner = New<BellConf>();
  second->sound = "ding";
  second->inner = {inner, nullptr};
  // This record has no sound, so creation is attempted and logged but leaves the controller null.
  DataDriven::Analyze(entity, first);
  EXPECT_TRUE(log.Contains("BellConf创建Controller: Kestrum.Nimbo.SimWorld.Test.BellController"));
  EXPECT_TRUE(first->GetController().IsNull() && first->entity == entity);

  DataDriven::Analyze(entity, second);
  // The second pass over the soundless record succeeds because the entity now has a controller of
  // the class it wants.
  DataDriven::Analyze(entity, first);
  const Ref<BellController> bell = entity->GetController<BellController>();
  ASSERT_TRUE(bell);
  EXPECT_TRUE(bell->GetOwnerEntity() == entity && bell->GetID() == object->GetInstanceID());
  // The inner record has no sound either, yet it gets the same controller through its parent's
  // list.
  for (const auto& conf : {first, second, inner}) EXPECT_EQ(conf->GetTypedController(), bell);
  EXPECT_EQ(entity->GetAllControllers().size(), 1u);
  EXPECT_EQ(entity->GetControllerFor<EntityControllerBase>(first), Ref<EntityControllerBase>(bell));
  EXPECT_EQ(ErrorOf([&] { first->SetController(New<EntityMiscController>(entity)); }), "NotSupportedException: ctrl");

  auto firm = New<FirmConf>();
  // Setting null does not count as setting, so the next call is still accepted; after that even
  // the same controller is refused.
  firm->SetController(nullptr);
  firm->SetController(bell);
  EXPECT_EQ(ErrorOf([&] { firm->SetController(bell); }), "InvalidOperationException: 已经设置过Controller了");
  // An assembly that failed is tried again.
  bell->Dispose();
  // Once the held controller is disposed, the record accepts a new one.
  const auto next = New<BellController>(entity);
  firm->SetController(next);
  EXPECT_EQ(firm->GetTypedController(), next);
}

TEST_F(EntityAssembly, ControllersAreFoundByTheirBases) {
  const std::string name = "Kestrum.Nimbo.SimWorld.Test.LoudBellController";
  entity->RegisterController<BellController>(New<LoudBellController>(entity));
  EXPECT_TRUE(entity->GetController<BellController>());
  // The registered subclass already serves as a BellController, so another is refused, and the
  // message names the subclass found.
  EXPECT_EQ(ErrorOf([&] { entity->RegisterController(Ref<EntityControllerBase>(New<BellController>(entity))); }),
            "InvalidOperationException: 已有相同的Contrlller" + name + "被注册了");
  // Here the message names the type asked for instead of the controller that occupies it.
  EXPECT_EQ(ErrorOf([&] { entity->RegisterController<EntityControllerBase>(New<BellController>(entity)); }),
            "InvalidOperationException: 已有相同的Controller:Kestrum.Nimbo.SimWorld.EntityControllerBase被注册了");
  EXPECT_EQ(ErrorOf([&] { entity->GetController(SWEntity::StaticType()); }),
            "InvalidCastException: 不支持的类型，参数t必须继承EntityControllerBase类");
  EXPECT_EQ(ErrorOf([&] { New<BellController>(nullptr); }), "ArgumentNullException: entity");
}

TEST_F(EntityAssembly, APartOfAnEntityLeadsToIt) {
  const Ref<rt::SceneObject> part = New<rt::SceneObject>("part");
  SWEntityRefExtensions::AddEntityRef(part, entity);
  EXPECT_EQ(SWEntityExtensions::GetSWEntity(part), entity);
  // The object already carries the entity itself, so no reference component is added.
  SWEntityRefExtensions::AddEntityRef(object, entity);
  EXPECT_FALSE(object->GetComponent<SWEntityRef>());
  // The fixture destroys only its own object, so the part has to go here.
  rt::DestroyImmediate(part);
}

TEST_F(EntityAssembly, TheTextShowsTheIdsThatThereAre) {
  EXPECT_EQ(entity->ToString(), "tower (SWEntity)");
  entity->SetInstanceId(0x1f0);
  // The instance id is printed in hexadecimal without a prefix: 0x1f0 becomes 1f0.
  EXPECT_EQ(entity->ToString(), "tower (SWEntity)(iid: 1f0)");
  entity->SetIdentity("bell", "");
  // An empty second id drops its label altogether.
  EXPECT_EQ(entity->ToString(), "tower (SWEntity)(eid: bell, iid: 1f0)");
  entity->SetIdentity(std::string(300, 'x'), "red");
  // The 300-character id is not printed but its label stays, unlike the empty id above.
  EXPECT_EQ(entity->ToString(), "tower (SWEntity)(eid: , vid: red, iid: 1f0)");
}

// Authors write the records on the entity. The packing tool moves them to the data pack, from which they come back.
TEST_F(EntityAssembly, EachCopyGetsItsOwnFromTheTextOrFromThePack) {
  // The record refers to the clapper before the text defines it, so the reader has to resolve
  // references forward.
  const Ref<rt::SceneObject> written = Read(R"(object Tower
  Kestrum.Nimbo.SimWorld.SWEntity
    _entityId: bell
    entityConf:
      tags: [old none]
      metadata: {_dict: {owner: "Ann"}}
      _sections:
        - !Kestrum.Nimbo.SimWorld.Test.BellConf
          sound: "ding"
          clapper: &clapper
          inner:
            - {sound: "dong"}
  object Clapper &clapper
)");
  EXPECT_EQ(ToText(written), "ding own clapper, 1 inner");
  const Ref<rt::SceneObject> first = rt::Copy(written), second = rt::Copy(written);
  for (const auto& copy : {first, second}) EXPECT_EQ(ToText(copy), "ding own clapper, 1 inner");
  // Equal text is not enough: each copy must hold a record object of its own.
  EXPECT_FALSE(BellOf(first) == BellOf(second));

  auto pack = New<Pack>();
  written->GetComponent<SWEntity>()->MoveToPack("tower", pack->entries);
  const std::string packed = rt::SceneWriter(nullptr).WriteObjects({&written, 1});
  // The sound must be gone from the text, or the later reads could succeed without the pack.
  EXPECT_EQ(packed.find("ding"), packed.npos);
  // The template is there before the world is.
  const Ref<rt::SceneObject> early = Read(packed);
  // With no library registered yet, the record is simply absent, and the log check at the end
  // shows that this passes silently.
  EXPECT_EQ(ToText(early), "no bell");
  Fields::StowbinDataLibraryMan::RegisterLibrary(kDataPackLibrary, pack);
  // Copying the early tower has to follow the registration: its copy finds the record in the pack
  // although the tower was read without it.
  const Ref<rt::SceneObject> late = Read(packed), lateCopy = rt::Copy(late), earlyCopy = rt::Copy(early);
  for (const auto& copy : {late, lateCopy, earlyCopy}) EXPECT_EQ(ToText(copy), "ding own clapper, 1 inner");
  EXPECT_EQ(earlyCopy->GetComponent<SWEntity>()->entityConf->metadata->Get("owner"), "Ann");
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
  for (const auto& each : {written, first, second, early, late, lateCopy, earlyCopy}) rt::DestroyImmediate(each);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
