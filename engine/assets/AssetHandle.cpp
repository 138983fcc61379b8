/*
 * Carries a load from its start to its release. Start puts the handle into Assets::handles and
 * takes its bundles; Continue runs when one of them completes, and calls Begin once all are done
 * without error. The derived class then ends in Succeed or Fail. The reference in Assets::handles
 * keeps the handle alive: a failure gives it up at once, while a success keeps it, with its
 * bundles and result, until Release.
 */
#include "engine/assets/AssetHandle.h"

#include <unordered_set>

#include "engine/assets/AssetBundle.h"
#include "engine/assets/Assets.h"
#include "engine/assets/OpenBundle.h"
#include "engine/core/Describe.h"
#include "engine/tasks/Threads.h"

namespace rt {

RT_CLASS(AssetHandle, RT_BASES(LoadOperation), RT_METHOD(IsValid), RT_GETTER(Status),
         RT_OVERLOAD(GetResult, const Ref<Object>& (Self::*)() const), RT_METHOD(WaitForCompletion),
         RT_METHOD(Release));

AssetStatus AssetHandle::GetStatus() const {
  if (!IsDone()) return AssetStatus::Loading;
  return GetError() ? AssetStatus::Failed : AssetStatus::Succeeded;
}

void AssetHandle::CheckAssetType(const Type& type) const {
  const Type* own = GetAssetType();
  if (!own || !own->IsSubclassOf(type))
    throw InvalidCastException("This handle does not load a " + std::string(type.GetName()));
}

void AssetHandle::Start(const std::vector<Ref<AssetLocation>>& bundles) {
  Assets::handles.insert(this);
  try {
    for (const Ref<AssetLocation>& location : bundles) _bundles.push_back(OpenBundle::Use(location));
  } catch (...) {
    return Fail(std::current_exception());
  }
  // Goes through a copy, because a Continue that fails empties _bundles.
  std::vector<Ref<OpenBundle>> opening = _bundles;
  for (const Ref<OpenBundle>& bundle : opening) bundle->GetRequest()->AddCompleted({this, &AssetHandle::Continue});
  // Needed for a load without bundles, which no callback would start. Once the load has begun,
  // _hasBegun makes further calls do nothing.
  Continue(nullptr);
}

void AssetHandle::Continue(const Ref<AsyncOperation>&) {
  if (_hasBegun || IsDone()) return;
  for (const Ref<OpenBundle>& bundle : _bundles) {
    if (!bundle->GetRequest()->IsDone()) return;
  }
  for (const Ref<OpenBundle>& bundle : _bundles) {
    if (std::exception_ptr error = bundle->GetRequest()->GetError()) return Fail(error);
  }
  _hasBegun = true;
  // Succeed turns this into a cancellation, so Begin is not called for a released handle.
  if (_isReleased) return Succeed(nullptr);
  try {
    Begin();
  } catch (...) {
    Fail(std::current_exception());
  }
}

void AssetHandle::WaitForCompletion() {
  Ref<AssetHandle> self(this);
  if (!_hasBegun) {
    std::vector<Ref<OpenBundle>> bundles = _bundles;
    for (const Ref<OpenBundle>& bundle : bundles) bundle->GetRequest()->WaitForCompletion();
    Continue(nullptr);
  }
  if (!IsDone()) FinishNow();
}

void AssetHandle::Succeed(const Ref<Object>& result) {
  if (IsDone()) return;
  if (_isReleased)
    return Fail(std::make_exception_ptr(OperationCanceledException("It was released before it was loaded")));
  _result = result;
  Complete();
}

void AssetHandle::Fail(std::exception_ptr error) {
  if (IsDone()) return;
  // Erasing the handle from the list can drop the last other reference before LoadOperation::Fail
  // has run.
  Ref<AssetHandle> self(this);
  for (const Ref<OpenBundle>& bundle : std::exchange(_bundles, {}))
    bundle->GetRequest()->RemoveCompleted({this, &AssetHandle::Continue});
  Assets::handles.erase(self);
  LoadOperation::Fail(std::move(error));
}

void AssetHandle::Release() {
  if (std::exchange(_isReleased, true)) return;
  Ref<AssetHandle> self(this);
  // Who waits for it goes on in the next frame, however long the load would still take.
  if (!IsDone()) return PostToMainThread([self] { self->Succeed(nullptr); });
  _result = nullptr;
  std::exchange(_bundles, {});
  Assets::handles.erase(self);
}

Ref<AssetBundle> AssetHandle::GetBundle() const {
  if (_bundles.empty()) throw InvalidOperationException("This location is in no bundle");
  // The bundles keep the order of the locations given to Start, so an asset's own comes last.
  return _bundles.back()->GetRequest()->GetAssetBundle();
}

}  // namespace rt
