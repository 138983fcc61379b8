#pragma once
#include "engine/ads/InGameAd.h"
#include "engine/ads/InGameAdLoader.h"

namespace Kestrum::Engine::IngameAd {

// One advert on its way from loading over waiting to being shown.
class ImmersiveAdData : public rt::Object {
  RT_OBJECT(ImmersiveAdData)
  std::string UnitId;
  rt::InGameAdKind AdType = rt::InGameAdKind::Display3D;
  rt::Ref<rt::InGameAdLoader> loader;
  rt::Ref<rt::InGameAd> inGameAd;  // none while it loads
  bool HasBeenShown = false;
  bool isLoading = false;

  void MarkAsShown() { HasBeenShown = true; }
  bool IsLoaded() const { return inGameAd && !HasBeenShown; }
};

// The adverts that are loading, waiting or on show. One loads at a time.
class ImmersiveAdPool : public rt::Object {
  RT_OBJECT(ImmersiveAdPool)
  using Entry = rt::Ref<ImmersiveAdData>;
  // With so many adverts that are not shown yet, the pool is full.
  static inline int32_t POOL_SIZE = 3;
  void Init(int32_t poolSize = 1) { POOL_SIZE = std::max(poolSize, 1); }

  // Adds an entry to load. Returns none while another is loading, or when the pool is full and that counts.
  Entry Get(const std::string& unitId, rt::InGameAdKind adType, bool ignoreFull);
  // These return the first such entry, or none.
  Entry GetLoadedAd() const;
  Entry GetLoadingAd() const;
  Entry GetAdByInstance(const rt::Ref<rt::InGameAd>& advert) const;  // among those not shown
  Entry GetImmersiveAdData(const rt::Ref<rt::InGameAdLoader>& loader) const;
  bool HasPreloadingAd() const;
  bool IsFull() const;
  bool IsLastLoadedAd(const Entry& entry) const;

  // Destroys a shown advert and removes its entry, as it removes one without an advert. A waiting advert stays.
  void Release(Entry entry);
  void ReleaseAll();
  // Destroys every advert.
  void Clear();
  void LogAdPoolStatus() const;

 private:
  template <class F>
  Entry Find(F isWanted) const;
  std::vector<Entry> _entries;
};

}  // namespace Kestrum::Engine::IngameAd
