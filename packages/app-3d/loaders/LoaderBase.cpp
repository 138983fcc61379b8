#include "app-3d/loaders/LoaderBase.h"

#include "engine/core/Describe.h"
#include "engine/graphics/Sprite.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"
#include "services/zqv/log/Log.h"

namespace App::Main {
namespace {

using ::Kestrum::Zaziv::Core3D::CoreToken;
using ::Kestrum::Zaziv::Core3D::SafeDispose;

rt::Ref<::ZQV::ILogger> GetLogger() { return ::ZQV::Log::GetLogger("Loaders"); }

}  // namespace

void LoaderBase::OnStarted() {
  if (loadOnStart) Load();
}

rt::Task<> LoaderBase::LoadAsync(rt::CancelToken token) {
  if (CheckIsDone() && !_wasInterrupted) co_return;
  const int resets = _resets;
  while (_isLoading && !IsDestroyed()) {
    // Who gives up waiting leaves the load to those who asked for it.
    if (token.IsCancelled()) co_return;
    const auto wait = rt::Task<>(rt::Delay(0.05, rt::Clock::Unscaled, token));
    co_await wait.End();
  }
  if (resets != _resets) co_return;
  try {
    if (std::exchange(_wasInterrupted, false)) _isDone = false;
    if (CheckIsDone()) co_return;
    _isLoading = true;
    _exception = nullptr;
    SafeDispose(std::exchange(_tokenSrc, CoreToken::Create({token})));
    co_await RunLoad(_tokenSrc->GetToken());
  } catch (...) {
    SetIsDone(std::current_exception());
  }
  // Its object has never been active, so the engine has not told it of its end. Its queue has to hear of that.
  if (IsDestroyed() && !_destroyed) OnDestroyed();
}

rt::Task<> LoaderBase::RunLoad(rt::CancelToken token) {
  if (const auto queue = Queue) co_await queue->EnqueueAsync(rt::Ref(this), token);
  const rt::Ref<rt::SceneObject> child = co_await LoadResource(token);
  if (!token.IsCancelled()) {
    if (child) _child = child;
    co_return SetIsDone();
  }
  rt::Destroy(child);
  if (const auto logger = GetLogger()) logger->Info("下载超时");
  token.ThrowIfCancelled();
}

void LoaderBase::Reset() {
  ++_resets;
  _isDone = false;
  _wasInterrupted = _isLoading;
  rt::Destroy(_child);
  SafeDispose(std::exchange(_tokenSrc, nullptr));
}

void LoaderBase::SetIsDone(const std::string& errMessage) {
  if (const auto logger = GetLogger()) logger->Error(errMessage);
  SetIsDone(std::make_exception_ptr(LoaderException(errMessage)));
}

void LoaderBase::SetIsDone(std::exception_ptr exception) {
  if (CheckIsDone()) return;
  if (exception)
    _exception =
        rt::IsError<LoaderException>(exception) ? exception : std::make_exception_ptr(LoaderException(exception));
  _isLoading = false;
  _isDone = true;
  loadComplete->Trigger(rt::Ref(this));
}

rt::Ref<rt::SceneObject> LoaderBase::PlacePicture(const rt::Ref<rt::Texture2D>& texture) const {
  if (loadType != LoadType::Sprite)
    return LoaderUtil::LoadIntoContainer(GetTransform(), rt::Ref<rt::Texture>(texture), options);
  const auto sprite = rt::New<rt::Sprite>(texture, rt::Rect(), rt::Vector2{0.5f, 0.5f});
  return LoaderUtil::LoadIntoContainer(GetTransform(), sprite, options);
}

void LoaderBase::OnDestroyed() {
  Reset();
  loadComplete->Trigger(rt::Ref(this));
  _destroyed = true;
  loadComplete->RemoveAllListeners();
}

// A loader may load although its object has never been active, and then gets no OnDestroyed.
void LoaderBase::Rest(bool forGood) {
  Behaviour::Rest(forGood);
  if (forGood && !_destroyed) Reset();
}

RT_CLASS(ILoaderQueue);
RT_CLASS(LoaderBase, RT_BASES(rt::Behaviour), RT_FIELD(loadOnStart), RT_FIELD(loadType), RT_FIELD(options),
         RT_METHOD(IsLoading), RT_METHOD(IsDone), RT_METHOD(Load), RT_METHOD(Reset));

}  // namespace App::Main
