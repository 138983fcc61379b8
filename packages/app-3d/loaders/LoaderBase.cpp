#include "app-3d/loaders/LoaderBase.h"

#include "engine/core/Describe.h"
#include "engine/graphics/Sprite.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/WhenAll.h"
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
  if (CheckIsDone()) co_return;
  if (!_loading) {
    RemoveContent();
    _loading = std::make_shared<Loading>(CoreToken::Create({token}));
    co_return co_await RunLoad(_loading);
  }
  // Who gives up waiting leaves the load to those who asked for it.
  const rt::TaskSource<> givesUp;
  auto givingUp = token.Register([givesUp] { givesUp.TrySetResult(); });
  co_await rt::WhenAny(_loading->end.GetTask(), givesUp.GetTask());
  givingUp.Unregister();
}

rt::Task<> LoaderBase::RunLoad(std::shared_ptr<Loading> loading) {
  const rt::CancelToken token = loading->source->GetToken();
  rt::Ref<rt::SceneObject> content;
  std::exception_ptr error;
  try {
    if (const auto queue = Queue) co_await queue->EnqueueAsync(rt::Ref(this), token);
    content = co_await LoadResource(token);
    if (const auto logger = GetLogger(); logger && token.IsCancelled()) logger->Info("下载超时");
    token.ThrowIfCancelled();
  } catch (...) {
    error = std::current_exception();
  }
  const bool isWanted = loading == _loading;
  if (isWanted && !error)
    _content = content;
  else
    rt::Destroy(content);
  if (isWanted) SetIsDone(error);
}

// The picture that a copy comes with lies below it. A sound does not, and stays its original's.
void LoaderBase::RemoveContent() {
  const auto content = std::exchange(_content, nullptr);
  if (content && (_loading || content->GetTransform()->GetParent() == GetTransform())) rt::Destroy(content);
}

void LoaderBase::Reset() {
  RemoveContent();
  const auto loading = std::exchange(_loading, nullptr);
  if (!loading || !loading->source) return;
  SafeDispose(loading->source);
  loadComplete->Trigger(rt::Ref(this));
  loading->end.TrySetResult();
}

void LoaderBase::SetIsDone(const std::string& errMessage) {
  if (const auto logger = GetLogger()) logger->Error(errMessage);
  SetIsDone(std::make_exception_ptr(LoaderException(errMessage)));
}

void LoaderBase::SetIsDone(std::exception_ptr exception) {
  if (!IsLoading()) return;
  const auto loading = _loading;
  std::exchange(loading->source, nullptr)->Dispose();
  if (exception) {
    const bool isOwn = rt::IsError<LoaderException>(exception);
    loading->error = isOwn ? exception : std::make_exception_ptr(LoaderException(exception));
    // Nobody else looks at the error of a load that began by itself.
    if (const auto logger = GetLogger(); logger && loadOnStart)
      logger->Error(ToString() + ": " + rt::MessageOf(exception));
  }
  loadComplete->Trigger(rt::Ref(this));
  loading->end.TrySetResult();
}

rt::Ref<rt::SceneObject> LoaderBase::PlacePicture(const rt::Ref<rt::Texture2D>& texture) const {
  if (loadType != LoadType::Sprite)
    return LoaderUtil::LoadIntoContainer(GetTransform(), rt::Ref<rt::Texture>(texture), options);
  const auto sprite = rt::New<rt::Sprite>(texture, rt::Rect(), rt::Vector2{0.5f, 0.5f});
  return LoaderUtil::LoadIntoContainer(GetTransform(), sprite, options);
}

// Also for loaders that load although their object has never been active: the engine tells those of their end only
// here.
void LoaderBase::Rest(bool forGood) {
  Behaviour::Rest(forGood);
  if (!forGood) return;
  const bool tellsOfIt = IsLoading();
  Reset();
  if (!tellsOfIt) loadComplete->Trigger(rt::Ref(this));
  loadComplete->RemoveAllListeners();
}

RT_CLASS(ILoaderQueue);
RT_CLASS(LoaderBase, RT_BASES(rt::Behaviour), RT_FIELD(loadOnStart), RT_FIELD(loadType), RT_FIELD(options),
         RT_FIELD(_content).Hidden().With(rt::Serialized), RT_METHOD(IsLoading), RT_METHOD(IsDone), RT_METHOD(Load),
         RT_METHOD(Reset));

}  // namespace App::Main
