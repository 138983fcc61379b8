#pragma once
#include "services/zqv/aud/Aud.h"

namespace ZQV::Impl::Aud::Master {

using ::ZQV::Aud;

// A clip that was loaded ahead of time, or the reason why it was not. It owns its source's object.
class PreloadAudioInfo : public rt::Object, public Aud::IPreloadAudioInfo {
  RT_OBJECT(PreloadAudioInfo)
  PreloadAudioInfo(std::string key, rt::Ref<rt::AudioClip> clip, rt::Ref<rt::AudioSource> source)
      : _key(std::move(key)), _isLoaded(clip), _clip(std::move(clip)), _source(std::move(source)) {}
  PreloadAudioInfo(std::string key, std::exception_ptr exception) : _key(std::move(key)), _exception(exception) {}

  rt::Ref<rt::AudioClip> GetClip() const override { return _clip; }
  rt::Ref<rt::AudioSource> GetSource() const override { return _source; }
  const std::string& GetKey() const override { return _key; }
  bool IsLoaded() const override { return _isLoaded; }
  std::exception_ptr GetException() const override { return _exception; }
  bool GetDisposed() const override { return _disposed; }
  void Dispose() override;

 private:
  const std::string _key;
  const bool _isLoaded = false;
  const std::exception_ptr _exception;
  bool _disposed = false;
  rt::Ref<rt::AudioClip> _clip;
  rt::Ref<rt::AudioSource> _source;
};

}  // namespace ZQV::Impl::Aud::Master
