#pragma once
#include <optional>

#include "engine/core/Box.h"
#include "engine/core/Disposable.h"
#include "engine/tasks/CancelToken.h"

namespace Tovu::E3D::GoogleGAD {

// A content pack on its way from the app's store.
class IAssetPackDownload : public rt::IDisposable {
 public:
  RT_INTERFACE(IAssetPackDownload)
  virtual bool IsDone() const = 0;
  virtual int64_t GetTotalSize() const = 0;
  virtual float GetProgress() const = 0;  // 0 to 1
  virtual std::exception_ptr GetException() const = 0;
  // Adds a value to what the analytics are told of this download.
  virtual void AddMoreInfo(const std::string& key, const rt::Box& value) = 0;
};

// Speaks to a store that delivers content packs.
class IAssetPackStore : public rt::Interface {
 public:
  RT_INTERFACE(IAssetPackStore)
  virtual bool CanDownload(const std::string& id) = 0;
  virtual bool IsInstallDownload(const std::string& id) = 0;
  virtual std::string GetVersion(const std::string& id) = 0;
  virtual rt::Ref<IAssetPackDownload> StartDownload(const std::string& id, const rt::CancelToken& token) = 0;
};

// Sub-apps may come as content packs from the app's store. Without a store none does.
class GoogleAssetDelivery {
 public:
  static inline rt::Ref<IAssetPackStore> Store;
  static inline bool ForceDownloadByGAD = false;  // in place of the content server
  static inline bool DownloadByGADFirst = false;  // before it

  static bool CanDownload(const std::string& id) { return Store && Store->CanDownload(id); }
  // It comes with the app itself.
  static bool IsInstallDownload(const std::string& id) { return Store && Store->IsInstallDownload(id); }
};

}  // namespace Tovu::E3D::GoogleGAD
