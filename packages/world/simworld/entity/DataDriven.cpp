/*
 * Goes down the tree of configuration records and gets each the controller it asks for. A record
 * is served in a fixed order: its controller, its entity, then the records below it, which can
 * therefore find the controllers made above them. Stage modules are made in a similar way, but
 * without going down.
 */
#include "world/simworld/entity/DataDriven.h"

#include "foundation/plainkit/Logger.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/stage/SimWorldStage.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

void LogNotCreated(const rt::Ref<rt::Object>& context, const char* format, const rt::Object& record,
                   const rt::Type& wanted) {
  Plainkit::LoggerMan::GetOrCreateLogger("DataDriven")
      ->Error(context, format, std::string(record.GetType().GetFullName()), std::string(wanted.GetFullName()));
}

void ProvideController(const rt::Ref<SWEntity>& entity, const rt::Ref<ICreateEntityControllerSimple>& record) {
  const rt::Type& type = record->GetControllerType();
  // Two records that ask for the same class share one controller: the first creates it, and the
  // second finds it here.
  rt::Ref<EntityControllerBase> controller = entity->GetController(type);
  if (!controller) {
    controller = record->Create(entity);
    if (controller)
      entity->RegisterController(controller);
    else
      LogNotCreated(entity, "无法从类:{0}创建Controller: {1}", record->AsObject(), type);
  }
  if (auto mapped = rt::Cast<ICreateEntityControllerAndMap>(record))
    ControllerConfClassMapper::For(mapped->GetBaseControllerType(), true)->Map(record->AsObject().GetType(), type);
  // After a failed creation this passes null: ICreateEntityControllerOf clears its handle, while
  // CreateEntityControllerBase ignores it.
  if (auto keeper = rt::Cast<ICreateEntityController>(record)) keeper->SetController(controller);
}

}  // namespace

void DataDriven::Analyze(const rt::Ref<SWEntity>& entity, const rt::Ref<rt::Object>& obj) {
  if (!obj) return;
  if (auto record = rt::Cast<ICreateEntityControllerSimple>(obj)) ProvideController(entity, record);
  if (auto member = rt::Cast<IEntityMember>(obj)) member->SetEntity(entity);
  if (auto driven = rt::Cast<IDataDriven>(obj)) {
    DrivenMembers members;
    driven->MembersToDrive(members);
    for (const rt::Ref<rt::Object>& member : members.Get()) Analyze(entity, member);
  }
}

void DataDriven::Analyze(const rt::Ref<SimWorldStage>& stage, const rt::Ref<rt::Object>& obj) {
  auto record = rt::Cast<ICreateStageModuleSimple>(obj);
  // Where the stage has such a module already, the record is not handed that one.
  if (!record || stage->GetModule(record->GetModuleType())) return;
  rt::Ref<IStageModule> module = record->Create(stage);
  if (module)
    stage->RegisterModule(module);
  else
    LogNotCreated(stage, "无法从类:{0}创建StageModule: {1}", *obj, record->GetModuleType());
  if (auto keeper = rt::Cast<ICreateStageModule>(record)) keeper->SetModule(module);
}

}  // namespace Kestrum::Nimbo::SimWorld
