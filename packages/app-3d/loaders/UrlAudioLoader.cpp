#include "app-3d/loaders/UrlAudioLoader.h"

#include "engine/audio/AudioSource.h"
#include "engine/audio/DownloadAudioClip.h"
#include "engine/core/Describe.h"
#include "engine/net/WebRequest.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/caching/NimboCaching.h"
#include "services/caching/UrlCaching.h"
#include "services/zqv/aud/AudioLoaders.h"
#include "services/zqv/aud/master/PreloadAudioInfo.h"

namespace App::Main {

using ::Kestrum::Nimbo::Caching::NimboCaching;
using ::Kestrum::Nimbo::Caching::UrlCaching;
using ::Kestrum::Zaziv::PackageReader::PathHelper;
using ::ZQV::Impl::Aud::Default::ResourceAudioLoader;

static rt::Ref<::ZQV::Aud::IAudioChannel> GetSoundChannel() {
  return ::ZQV::Aud::GetChannel(ResourceAudioLoader::GetCurrentSubAppId() + ".sound");
}

void AudioLoaderBase::OnStarted() {
  if (loadOnStart && !channel) channel = GetSoundChannel();
  LoaderBase::OnStarted();
}

void AudioLoaderBase::PlayAudio() {
  if (!IsDone()) return;
  if (GetException()) std::rethrow_exception(GetException());
  (channel ? channel : GetSoundChannel())->Play(_result);
}

rt::Ref<rt::SceneObject> AudioLoaderBase::TakeClip(const rt::Ref<rt::AudioClip>& clip) {
  const auto object = rt::New<rt::SceneObject>(url);
  const auto source = object->AddComponent<rt::AudioSource>();
  source->playOnStart = false;
  _result = rt::New<::ZQV::Impl::Aud::Master::PreloadAudioInfo>(url, clip, source);
  if (playAfterLoaded && channel) channel->Play(_result);
  return object;
}

rt::Task<rt::Ref<rt::SceneObject>> UrlAudioLoader::LoadResource(rt::CancelToken token) {
  if (loadType != LoadType::Audio)
    throw rt::NotSupportedException("A UrlAudioLoader cannot load " + rt::EnumName(loadType));
  auto findPooled = [this] { return rt::Cast<rt::AudioClip>(CachePool ? CachePool->Get(url) : nullptr); };
  if (const auto pooled = findPooled()) co_return TakeClip(pooled);
  const rt::Ref<rt::AudioClip> clip = co_await FetchClip(token);
  // Another loader may have been quicker, and be playing its clip by now.
  if (const auto pooled = findPooled()) co_return TakeClip(pooled);
  if (CachePool) CachePool->Add(url, clip);
  co_return TakeClip(clip);
}

rt::Task<rt::Ref<rt::AudioClip>> UrlAudioLoader::FetchClip(rt::CancelToken token) {
  const auto file = UrlCaching::GetFile(url, token);
  co_await file;
  token.ThrowIfCancelled();
  if (file->GetException()) std::rethrow_exception(file->GetException());
  const auto handler = rt::New<rt::DownloadAudioClip>();
  const auto request = rt::New<rt::WebRequest>(PathHelper::ToWebRequestUrl(file->GetFilePath()), "GET", handler);
  co_await request->Send();
  token.ThrowIfCancelled();
  if (request->GetResult() == rt::WebResult::DataProcessingError) NimboCaching::GetCacheFile(url)->DeleteCache();
  if (request->GetResult() != rt::WebResult::Success) throw rt::Exception(request->GetError());
  co_return handler->GetClip();
}

RT_CLASS(AudioLoaderBase, RT_BASES(LoaderBase), RT_FIELD(url), RT_FIELD(playAfterLoaded), RT_METHOD(PlayAudio));
RT_CLASS(UrlAudioLoader, RT_BASES(AudioLoaderBase), RT_FIELD(audioType));

}  // namespace App::Main
