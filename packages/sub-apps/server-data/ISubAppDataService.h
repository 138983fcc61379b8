#pragma once
#include "sub-apps/server-data/BundleSubAppDataModel.h"

namespace App::Main {

// Holds what the server says about the sub-apps.
class ISubAppDataService : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppDataService)
  virtual bool HasData() = 0;
  // Returns true when nothing more is going to be requested from the server.
  virtual bool HasServerData() = 0;
  // The data came with the app.
  virtual bool IsPresetData() = 0;
  virtual void Request() = 0;
  // Requests the data of the sub-apps. Returns true once the data is the server's.
  virtual rt::Task<bool> RequestAsync() = 0;
  virtual rt::Task<bool> RequestAsync(rt::CancelToken token) = 0;
  // Returns the server's description of the sub-app, or null for an app id that the server does not know.
  virtual rt::Ref<SubAppModel> GetData(const std::string& appId) = 0;
  virtual void Terminate() = 0;
};

}  // namespace App::Main
