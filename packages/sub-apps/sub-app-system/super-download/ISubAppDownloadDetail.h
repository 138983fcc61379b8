#pragma once
#include "services/zqv/dl/DL.h"

namespace Kestrum::Nimbo::SubAppSys {

// One part of a sub-app's download.
class ISubAppDownloadDetail : public virtual rt::IDisposable, public virtual ZQV::IYieldableAndAwaitable {
 public:
  RT_INTERFACE(ISubAppDownloadDetail)
  virtual const std::string& GetKey() const = 0;
  virtual const std::string& GetSubAppId() const = 0;
  virtual ZQV::DL::DownloadStatus GetStatus() const = 0;
  virtual float GetProgress() const = 0;
  virtual std::exception_ptr GetException() const = 0;
  virtual void Stop() = 0;
};

}  // namespace Kestrum::Nimbo::SubAppSys
