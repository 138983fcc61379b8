#include "world/simworld/matter/MatterConf.h"

#include <algorithm>

#include "engine/core/text/Text.h"
#include "world/simworld/SimWorldMan.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(Matters::MatterMetadata, STOWBIN_RECORD, STOWBIN_FIELD(0, key), STOWBIN_FIELD(1, value));
// The tags: 0 MatterAppearance.
RT_CLASS(Matters::IMatterConfSection, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
// Order 4 is free.
RT_CLASS(Matters::MatterConf, STOWBIN_RECORD, STOWBIN_FIELD(0, matterId), STOWBIN_FIELD(1, category),
         STOWBIN_FIELD(2, type), STOWBIN_FIELD(3, tags).With(Stowbin::Array), STOWBIN_FIELD(5, _sections),
         RT_FIELD(_metadata).Hidden().With(rt::Serialized));
RT_CLASS(MatterAppearance, RT_BASES(Matters::IMatterConfSection), STOWBIN_RECORD,
         STOWBIN_TAG(Matters::IMatterConfSection, 0), STOWBIN_FIELD(0, type), STOWBIN_FIELD(1, color),
         STOWBIN_FIELD(2, texture));
RT_CLASS(Matters::SimpleMatterProvider,
         RT_BASES(rt::DataAsset, Matters::IMatterProvider, IPackedRecords, rt::ISaveCallbacks),
         RT_FIELD(_records).As("_matters").Hidden().With(rt::Serialized).With(rt::ByReference),
         RT_FIELD(_serializeCtx).Hidden().With(rt::Serialized).With(rt::ByReference));
RT_CLASS(SimpleMatterProviderLoader, RT_BASES(rt::Behaviour), RT_FIELD(provider));

namespace Matters {

void MatterConf::AddSection(rt::Ref<IMatterConfSection> section) {
  if (!_sections) _sections.emplace();
  _sections->push_back(std::move(section));
}

RecordText MatterConf::GetMetadata(const std::string& key) const {
  auto found = std::ranges::find_if(
      _metadata, [&](const MatterMetadata& entry) { return entry.key && rt::EqualsIgnoringCase(*entry.key, key); });
  return found == _metadata.end() ? std::nullopt : found->value;
}

rt::Ref<MatterConf> SimpleMatterProvider::GetInfo(const RecordText& matterId) const {
  for (const rt::Ref<MatterConf>& matter : _records)
    if (matter && matter->matterId == matterId) return matter;
  return nullptr;
}

}  // namespace Matters

void SimpleMatterProviderLoader::OnCreated() { SimWorldMan::SetInstance(rt::Ref<Matters::IMatterProvider>(provider)); }

}  // namespace Kestrum::Nimbo::SimWorld
