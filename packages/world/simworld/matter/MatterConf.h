#pragma once
#include "engine/graphics/Texture.h"
#include "engine/math/Color.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/DataAsset.h"
#include "world/simworld/IPackedRecords.h"
#include "world/simworld/matter/MatterFilters.h"

namespace Kestrum::Nimbo::SimWorld::Matters {

struct MatterMetadata {
  RT_RECORD(MatterMetadata)
  RecordText key;
  RecordText value;
};

// What more there is to say about a matter, such as its look. A union, to which games can add sections of their own.
class IMatterConfSection : public virtual rt::Interface {
  RT_INTERFACE(IMatterConfSection)
};

// One kind of matter.
class MatterConf : public rt::Object {
  RT_OBJECT(MatterConf)
  RecordText matterId;
  RecordText category;
  RecordText type;
  RecordList<RecordText> tags = std::vector<RecordText>();

  // Some may be absent.
  const std::vector<rt::Ref<IMatterConfSection>>& GetSections() const { return OrEmpty(_sections); }
  void AddSection(rt::Ref<IMatterConfSection> section);
  // Returns the first section of that class, or none.
  template <class T>
  rt::Ref<T> GetSection() const {
    for (const auto& section : GetSections())
      if (rt::Ref<T> found = rt::Cast<T>(section)) return found;
    return nullptr;
  }
  // Returns the value of the first entry with that key, in whatever letter case, or none.
  RecordText GetMetadata(const std::string& key) const;

 private:
  std::vector<MatterMetadata> _metadata;  // has no binary form
  RecordList<rt::Ref<IMatterConfSection>> _sections = std::vector<rt::Ref<IMatterConfSection>>();
};

// The world's kinds of matter, as a list in a data asset:
//
//   Kestrum.Nimbo.SimWorld.Matters.SimpleMatterProvider matters
//     _matters:
//       - !Kestrum.Nimbo.SimWorld.Matters.MatterConf
//         matterId: milk
//         type: drink
//         _sections:
//           - !Kestrum.Nimbo.SimWorld.MatterAppearance
//             color: 1 1 1 1
class SimpleMatterProvider : public rt::DataAsset, public virtual IMatterProvider, public PackedListOwner<MatterConf> {
  RT_OBJECT(SimpleMatterProvider)
  SimpleMatterProvider() : PackedListOwner("_matters") {}
  // Returns the first match.
  rt::Ref<MatterConf> GetInfo(const RecordText& matterId) const override;
};

}  // namespace Kestrum::Nimbo::SimWorld::Matters

namespace Kestrum::Nimbo::SimWorld {

// What a matter looks like in a container.
class MatterAppearance : public rt::Object, public virtual Matters::IMatterConfSection {
  RT_OBJECT(MatterAppearance)
  enum class Type : int32_t { Color = 0, Texture = 1 };
  RT_NESTED_ENUM(Type, Color, Texture)

  Type type = Type::Color;
  rt::Color color;
  rt::Ref<rt::Texture> texture;
};

// Makes `provider` the world's when its object wakes.
class SimpleMatterProviderLoader : public rt::Behaviour {
  RT_OBJECT(SimpleMatterProviderLoader)
  rt::Ref<Matters::SimpleMatterProvider> provider;

 protected:
  void OnCreated() override;
};

}  // namespace Kestrum::Nimbo::SimWorld
