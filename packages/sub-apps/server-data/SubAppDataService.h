#pragma once
#include "engine/core/Event.h"
#include "sub-apps/server-data/ISubAppDataService.h"

namespace App::Main {

// The installed data service, and the requests that go on until it has the server's data or has failed too often.
//
//   SubAppDataService::OnServiceStopped.Add({this, &Downloader::OnServiceStopped});
//   SubAppDataService::StartService();
class SubAppDataService {
 public:
  // Raised when the service stops: with true when the data came, with false when the service gave up.
  static inline rt::Event<bool> OnServiceStopped;
  static inline rt::Ref<ISubAppDataService> Current;
  // What the server last said about the main sub-app, whichever version the app can use.
  static inline rt::Ref<SubAppModel> LatestData;
  // Tells whether the current sub-app is the one that the app was started for: in a 3D app no other starts the service.
  // The 3D app sets it.
  static inline rt::Delegate<bool()> IsRootSubApp;

  static void SetInstance(rt::Ref<ISubAppDataService> service);
  // Does nothing while requests are going on.
  static void StartService();
  static void DeleteCache();
  static void ResetValues();
  static void ClearEverything();

 private:
  static rt::Task<> RequestLoop();
  static void Stop(const rt::Ref<ISubAppDataService>& service, bool hasData);
  static void CancelRequests();

  static constexpr float RETRY_INTERVAL = 5;
  static constexpr int RETRY_TIMES = 5;
  static inline float _interval = 0;
  static inline int _retryTimesLeft = RETRY_TIMES;
  static inline bool _isRequesting = false;
  static inline rt::Ref<rt::CancelSource> _source;
};

}  // namespace App::Main
