/*
 * Registers the authored effect types with the engine's reflection and chooses which variant of a
 * clip is loaded. Assets are filled through the field lists, and the choice is made anew on each
 * call.
 */
#include "scene-tools/effects/EffectAsset.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "services/zqv/sys/Sys.h"

namespace App::Main::Effects {

// Authored assets name these fields as they are spelled here, so renaming one also means changing
// the assets that use it.
RT_CLASS(EffectClip, RT_MARK(rt::Serializable), RT_FIELD(_type), RT_FIELD(_id), RT_FIELD(m_SourceGuid),
         RT_FIELD(_enabled), RT_FIELD(_nodePath), RT_FIELD(_address), RT_FIELD(_addressPoor), RT_FIELD(_addressGood),
         RT_FIELD(_enablePerf), RT_FIELD(_guid), RT_FIELD(_guidPoor), RT_FIELD(_guidGood), RT_FIELD(_playOnStart),
         RT_FIELD(_delayTime), RT_FIELD(_useAsync), RT_FIELD(_usePreload), RT_FIELD(_disableAfterInstantiate),
         RT_FIELD(_layer), RT_FIELD(_updateLayer), RT_FIELD(_overrideLayer), RT_FIELD(_disableAfterStop),
         RT_FIELD(_positionKey), RT_FIELD(_materialKey));
RT_CLASS(EffectGroup, RT_MARK(rt::Serializable), RT_FIELD(_name), RT_FIELD(_clips), RT_FIELD(m_SourceGuid));
RT_CLASS(EffectAsset, RT_BASES(rt::DataAsset), RT_FIELD(Groups), RT_FIELD(m_Version), RT_FIELD(m_PrefabGuid));

const std::string& EffectClip::GetAddress() const {
  using Level = ZQV::Sys::PerfLevel;
  // Without performance data the level stays None, which leads to the normal address. So does a
  // level whose own address is empty: Poor with no poor address returns `_address`.
  auto perf = _enablePerf ? ZQV::Sys::GetPerf() : nullptr;
  const Level level = perf ? perf->GetOverall() : Level::None;
  if (level == Level::Poor && !_addressPoor.empty()) return _addressPoor;
  if (level == Level::Good && !_addressGood.empty()) return _addressGood;
  return _address;
}

}  // namespace App::Main::Effects
