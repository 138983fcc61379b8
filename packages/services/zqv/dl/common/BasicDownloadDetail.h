/*
 * Keeps the state that downloads share. Derived classes write the protected fields, while the
 * public methods answer from them, so a derived class has to set the flags and the exception
 * before it tells its listeners.
 */
#pragma once
#include "services/zqv/dl/common/DownloadCallbacks.h"

namespace ZQV::Impl::DL {

// What every kind of download has: a key, an outcome, and those who wait for it.
class BasicDownloadDetail : public rt::Object, public virtual ::ZQV::DL::IDownloadDetail {
  RT_OBJECT(BasicDownloadDetail)
  std::string GetKey() const override { return _key.empty() ? GetUrl() : _key; }
  void SetKey(const std::string& value) override { _key = value; }
  ::ZQV::DL::DownloadStatus GetStatus() const override;
  std::exception_ptr GetException() const override { return _exception; }
  bool IsDone() const override { return _isDone; }
  // A handler added after the end is only stored, whereas SetCallbacks then calls onDone at once.
  void AddComplete(rt::Action<> handler) override { _complete.Add(std::move(handler)); }
  void RemoveComplete(const rt::Action<>& handler) override { _complete.Remove(handler); }
  void SetCallbacks(rt::Ref<::Kestrum::Brio::IDestroyable> owner, rt::Action<float> onProgress,
                    rt::Action<bool> onDone) override;

 protected:
  DownloadCallbacks _callbacks;
  rt::Event<> _complete;
  // Null stands for success, but says so only once _isDone is set.
  std::exception_ptr _exception;
  bool _isDone = false;
  // Tells a deliberate stop from a failure; it comes on top of _isDone.
  bool _stopped = false;

 private:
  std::string _key;
};

}  // namespace ZQV::Impl::DL
