/*
 * Forwards the static loading calls to the global AssertManager and describes them to the scripts.
 * The calls that wait add two warnings of their own: one before loading while _isNotAwaked is set,
 * and, for a single asset, one when nothing was found. The asynchronous calls hand the manager's
 * handle straight back, so their errors have to be read there.
 */
#include "services-2d/assets/AddressablesManager.h"

#include "engine/core/StateReset.h"
#include "engine/lua/LuaExport.h"
#include "services-2d/assets/AddressableConfig.h"
#include "services-2d/log/LogManager.h"

// These describe a call with and without each of its default arguments.
#define LOAD_ONE(Name)                            \
  RT_STATIC_CALL(Name, std::string, rt::TypeRef), \
      RT_STATIC_CALL(Name, std::string, rt::TypeRef, Kestrum::Modules::Addressable::LoadType)
// A default argument is not part of a function's type, so the shorter calls with three and four
// arguments need entries of their own. A new default parameter in the header needs another entry
// here.
#define LOAD_MANY(Name)                                                              \
  RT_STATIC_CALL(Name, Self::Keys, Self::EachAsset, rt::TypeRef),                    \
      RT_STATIC_CALL(Name, Self::Keys, Self::EachAsset, rt::TypeRef, rt::MergeMode), \
      RT_STATIC_CALL(Name, Self::Keys, Self::EachAsset, rt::TypeRef, rt::MergeMode,  \
                     Kestrum::Modules::Addressable::LoadType)

// Scripts know GetAssertManager by the spelling "GetassertManager", so renaming that text breaks
// them. The templates are absent, since scripts pass the type as an argument.
RT_CLASS(Kestrum::Modules::Addressable::AddressablesManager, RT_STATIC_FIELD(_isNotAwaked), RT_METHOD(Initialize),
         RT_METHOD(GetAssertManager).As("GetassertManager"), LOAD_ONE(LoadAssetAsync), LOAD_ONE(LoadAsset),
         LOAD_MANY(LoadAssetsAsync), LOAD_MANY(LoadAssets), RT_METHOD(LoadSceneAsync),
         RT_STATIC_CALL(LoadSceneAsync, std::string), RT_STATIC_CALL(LoadSceneAsync, std::string, rt::LoadSceneMode),
         RT_STATIC_CALL(LoadSceneAsync, std::string, rt::LoadSceneMode, bool), RT_METHOD(IsAssetBundleExist),
         RT_METHOD(UnLoadAsset), RT_METHOD(UnLoadAssets), RT_METHOD(UnloadFollowSceneAssets),
         RT_METHOD(UnloadManualAssets), RT_METHOD(UnloadAllAsset), RT_METHOD(ClearUp));
RT_LUA(Kestrum::Modules::Addressable::AddressablesManager);

namespace Kestrum::Modules::Addressable {

// The flag is static and set by scripts, so a reset has to clear it, or the next run would warn
// about loads that are not early.
static const rt::StateReset reset([] { AddressablesManager::_isNotAwaked = false; });

AssertManager::Handle AddressablesManager::LoadAssetAsync(const std::string& key, rt::TypeRef assetType,
                                                          LoadType loadType) {
  return GetAssertManager()->LoadAssetAsync(key, assetType, "", loadType);
}

rt::Ref<rt::EngineObject> AddressablesManager::LoadAsset(const std::string& key, rt::TypeRef assetType,
                                                         LoadType loadType) {
  // Warns before the load, so the entry is in the log ahead of whatever the waiting call does. The
  // load goes on all the same.
  if (_isNotAwaked) WarnOfEarlyLoad(key);
  // The manager takes the load type as a number here, so the values of LoadType must match what it
  // expects.
  rt::Ref<rt::EngineObject> asset = GetAssertManager()->LoadAssetByNum(key, assetType, "", int(loadType));
  // A missing asset is a warning and a null result, not an exception, so callers have to check.
  // The message names the wanted type, or says "asset" when the reference holds none.
  if (!asset)
    Log::LogManager::GetLogger<AddressablesManager>()->Warn(
        "There is no " + std::string(assetType.Get() ? assetType.Get()->GetName() : "asset") + " at the address " +
        key);
  return asset;
}

AssertManager::Handle AddressablesManager::LoadAssetsAsync(const Keys& keys, EachAsset callback, rt::TypeRef assetType,
                                                           rt::MergeMode mode, LoadType loadType) {
  return GetAssertManager()->LoadAssetsAsync(keys, std::move(callback), assetType, mode, loadType);
}

std::vector<rt::Ref<rt::EngineObject>> AddressablesManager::LoadAssets(const Keys& keys, EachAsset callback,
                                                                       rt::TypeRef assetType, rt::MergeMode mode,
                                                                       LoadType loadType) {
  // Several keys are joined for the message, so "a" and "b" are reported as "a,b".
  if (_isNotAwaked) WarnOfEarlyLoad(AssetBundleUtility::FormatKey(keys));
  return GetAssertManager()->LoadAssets(keys, std::move(callback), assetType, mode, loadType);
}

bool AddressablesManager::IsAssetBundleExist(const std::string& bundleName) {
  // Looks for a location instead of an asset: a null one gives false.
  return bool(LoadResourceLocation<rt::EngineObject>(bundleName));
}

}  // namespace Kestrum::Modules::Addressable
