#pragma once
#include "services-2d/download/DL.h"

namespace Kestrum::DownLoad::Default {

// What a single download and a queue both have: an outcome, and those who wait for it.
class DownloadDetailBase : public rt::Object, public virtual DL::IDownloadDetail {
  RT_OBJECT(DownloadDetailBase)
  std::exception_ptr GetException() const override { return _exception; }
  bool IsDone() const override { return _isDone; }
  void AddComplete(rt::Action<> handler) override { _complete.Add(std::move(handler)); }
  void RemoveComplete(const rt::Action<>& handler) override { _complete.Remove(handler); }
  void SetCallbacks(rt::Action<float> onProgress, rt::Action<bool> onComplete) override;
  void Dispose() override;

 protected:
  void ReportProgress();
  // Sets the outcome and tells everybody, unless it is done already. The listeners stay for a restart.
  void Done(std::exception_ptr exception);

  std::exception_ptr _exception;
  bool _isDone = false;

 private:
  rt::Event<> _complete;
  rt::Action<float> _onProgress;
  rt::Action<bool> _onComplete;
};

std::exception_ptr MakeError(DL::ErrorType type, const std::string& message, std::exception_ptr inner = nullptr);
// Returns a download's own error as it is. Any other is logged and becomes an InternalError.
std::exception_ptr ToDownloadError(const std::exception_ptr& failure);
// Tells the statistics that are installed, if any, of bytes that have arrived.
void ReportTraffic(int count);

}  // namespace Kestrum::DownLoad::Default
