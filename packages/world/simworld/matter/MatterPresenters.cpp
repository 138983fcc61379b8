#include "world/simworld/matter/MatterPresenters.h"

#include "engine/core/text/Text.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/matter/MatterConf.h"

namespace Kestrum::Nimbo::SimWorld::Matters {

// The tags: 0 ChangeAppearanceBBVariablePresenter, 1 SyncWithPropertyPresenter.
RT_CLASS(IMatterContainerPresenter, RT_BASES(ICreateEntityControllerAndMap),
         RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute), RT_MARK(rt::Serializable));
RT_CLASS(EntityMatterPresenterControllerBase, RT_BASES(EntityControllerBase));
RT_CLASS(ChangeAppearanceBBVariablePresenterController, RT_BASES(EntityMatterPresenterControllerBase));
RT_CLASS(ChangeAppearanceBBVariablePresenter, RT_BASES(IMatterContainerPresenter), STOWBIN_RECORD,
         STOWBIN_TAG(IMatterContainerPresenter, 0), RT_FIELD(colorVariable).With(rt::Serialized).With(rt::ByReference),
         RT_FIELD(texVariable).With(rt::Serialized).With(rt::ByReference));
RT_CLASS(SyncWithPropertyPresenterController, RT_BASES(EntityMatterPresenterControllerBase));
RT_CLASS(SyncWithPropertyPresenter, RT_BASES(IMatterContainerPresenter), STOWBIN_RECORD,
         STOWBIN_TAG(IMatterContainerPresenter, 1), STOWBIN_FIELD(0, idPropName), STOWBIN_FIELD(1, amountPropName));

namespace {

template <class T>
rt::Ref<T> Expect(const rt::Ref<IMatterContainerPresenter>& presenter) {
  if (rt::Ref<T> typed = rt::Cast<T>(presenter)) return typed;
  throw rt::NotSupportedException(presenter ? std::string(presenter->AsObject().GetType().GetFullName()) : "");
}

template <class T>
void Write(const rt::Ref<SWEntity>& entity, const rt::Ref<::Quillfox::VariableRef<T>>& variable, const char* name,
           const T& value) {
  if (!variable) return;
  entity->InitializeQuilox(variable, name, false);
  variable->SetValue(value);
}

template <class T>
void WriteProperty(const rt::Ref<SWEntity>& entity, const RecordText& name, const T& value, const char* missing) {
  if (rt::IsBlank(OrEmpty(name))) return;
  auto property = entity->properties ? entity->properties->GetProperty(*name) : nullptr;
  if (auto typed = rt::Cast<EntityProps::ValueProperty<T>>(property))
    typed->SetValue(value);
  else
    GetWorldLogger()->Error(entity, missing, entity, *name);
}

}  // namespace

void ChangeAppearanceBBVariablePresenterController::Update(const rt::Ref<IMatterContainerPresenter>& presenter,
                                                           const MatterContainerInfo& info) {
  auto conf = Expect<ChangeAppearanceBBVariablePresenter>(presenter);
  if (OrEmpty(info.matterId).empty()) return;  // what is empty keeps its last look
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  const rt::Ref<MatterConf> matter = SimWorldMan::GetMatterProvider()->GetInfo(info.matterId);
  if (!matter) return GetWorldLogger()->Error(entity, "找不到id为：{0}的Matter", OrEmpty(info.matterId));
  auto appearance = matter->GetSection<MatterAppearance>();
  if (!appearance) return GetWorldLogger()->Error(entity, "id为：{0}的Matter没有外观配置数据", OrEmpty(info.matterId));
  switch (appearance->type) {
    case MatterAppearance::Type::Texture:
      return Write<rt::Ref<rt::EngineObject>>(entity, conf->texVariable, "texVariable", appearance->texture);
    case MatterAppearance::Type::Color:
      return Write(entity, conf->colorVariable, "colorVariable", appearance->color);
  }
  throw rt::NotSupportedException();
}

void SyncWithPropertyPresenterController::Update(const rt::Ref<IMatterContainerPresenter>& presenter,
                                                 const MatterContainerInfo& info) {
  auto conf = Expect<SyncWithPropertyPresenter>(presenter);
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  WriteProperty<RecordText>(entity, conf->idPropName, info.matterId, "实体id: {0}没有找到名为: {1}的【字符串】属性");
  WriteProperty<int>(entity, conf->amountPropName, info.amount, "实体id: {0}没有找到名为: {1}的【整型】属性");
}

}  // namespace Kestrum::Nimbo::SimWorld::Matters
