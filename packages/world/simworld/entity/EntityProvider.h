#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/DataAsset.h"
#include "engine/tasks/Task.h"
#include "world/simworld/Fwd.h"
#include "world/simworld/IPackedRecords.h"

namespace Kestrum::Nimbo::SimWorld {

// Which template stands for an entity id and variant.
class EntitProviderInfo : public rt::Object {
  RT_OBJECT(EntitProviderInfo)
  RecordText entityId;
  RecordText variantId;
  rt::Ref<rt::SceneObject> entityPrefab;
};

// Makes the scene objects of new entities. A game installs its own with SimWorldMan::SetInstance. A missing variant is
// the same as an empty one.
class IEntityProvider : public virtual rt::Interface {
  RT_INTERFACE(IEntityProvider)
  virtual rt::Ref<SWEntity> LoadEntity(std::string id, std::string variantId) = 0;
  virtual rt::Task<rt::Ref<SWEntity>> LoadEntityAsync(std::string id, std::string variantId, rt::CancelToken token) = 0;
  // Returns none for a pair that the provider does not know.
  virtual rt::Ref<EntitProviderInfo> GetInfo(const std::string& id, const std::string& variantId) const = 0;
};

template <class TInfo>
class IEntityProviderOf : public virtual IEntityProvider {
 public:
  rt::Ref<TInfo> GetTypedInfo(const std::string& id, const std::string& variantId) const {
    return rt::Cast<TInfo>(GetInfo(id, variantId));
  }
};

// A provider that is a list in a data asset:
//
//   Kestrum.Nimbo.SimWorld.SimpleEntityProvider entities
//     _entities:
//       - !Kestrum.Nimbo.SimWorld.EntitProviderInfo
//         entityId: cup
//         variantId: red
//         entityPrefab: @"world/red-cup.template"
class SimpleEntityProvider : public rt::DataAsset,
                             public virtual IEntityProviderOf<EntitProviderInfo>,
                             public PackedListOwner<EntitProviderInfo> {
  RT_OBJECT(SimpleEntityProvider)
  SimpleEntityProvider() : PackedListOwner("_entities") {}
  // NullReferenceException for an unknown pair. Returns none, with an error in the log, where the template is no
  // entity.
  rt::Ref<SWEntity> LoadEntity(std::string id, std::string variantId) override;
  rt::Task<rt::Ref<SWEntity>> LoadEntityAsync(std::string id, std::string variantId, rt::CancelToken token) override;
  // Returns the first match.
  rt::Ref<EntitProviderInfo> GetInfo(const std::string& id, const std::string& variantId) const override;

 private:
  rt::Ref<rt::SceneObject> GetTemplate(const std::string& id, const std::string& variantId) const;
};

// Makes `provider` the world's when its object wakes.
class SimpleEntityProviderLoader : public rt::Behaviour {
  RT_OBJECT(SimpleEntityProviderLoader)
  rt::Ref<SimpleEntityProvider> provider;

 protected:
  void OnCreated() override;
};

}  // namespace Kestrum::Nimbo::SimWorld
