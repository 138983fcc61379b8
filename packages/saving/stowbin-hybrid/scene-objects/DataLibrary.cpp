/*
 * Keeps data libraries under their names, and gives a serialization context the bytes of its
 * properties. The libraries share one map for the whole process, which drops those of a module
 * when it is released. A context gets its bytes one property at a time, or as a whole from the
 * library of its owner, looked up by the context's key.
 */
#include "saving/stowbin-hybrid/scene-objects/DataLibrary.h"

#include <map>

#include "engine/core/Describe.h"
#include "engine/core/Disposable.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"

namespace Stowbin::SceneObjectFormatting {
namespace {

std::map<std::string, rt::Ref<IStowbinDataLibrary>> libraries;
// The map is already empty when the old entries are destroyed, so a destructor that asks for a
// library finds none.
const rt::StateReset reset(rt::Until::ProcessEnds, [] { std::exchange(libraries, {}); });
const rt::ModuleRelease release([](const rt::Module& module) {
  // Erasing from the copy ends no library, since the original still refers to it. The last
  // references held here go with the old map, after the swap.
  auto kept = libraries;
  std::erase_if(kept, [&](const auto& entry) { return rt::IsOf(module)(entry.second); });
  libraries.swap(kept);  // Those that end may come back here.
});

}  // namespace

rt::Ref<IStowbinDataLibrary> StowbinDataLibraryMan::GetLibrary(const std::string& name) {
  auto found = libraries.find(name);
  return found == libraries.end() ? nullptr : found->second;
}

void StowbinDataLibraryMan::RegisterLibrary(const std::string& name, const rt::Ref<IStowbinDataLibrary>& library) {
  if (!library) throw rt::ArgumentNullException("library");
  libraries[name] = library;
}

void StowbinDataLibraryMan::UnRegisterLibrary(const std::string& name) {
  // Taken out before Dispose runs, so the name is already free then, while the extracted entry
  // keeps the library alive until the end.
  auto removed = libraries.extract(name);
  if (!removed) return;
  if (auto disposable = rt::Cast<rt::IDisposable>(removed.mapped())) disposable->Dispose();
}

void LibrarySerializeContext::SetSerializedData(const std::string& propName, std::vector<uint8_t> bytes) {
  _dataMap[propName] = std::move(bytes);
}

// The span looks into the map and is good until that entry or the map is replaced. An unknown name
// gives an empty span, just like a property stored without bytes.
std::span<const uint8_t> LibrarySerializeContext::GetSerializedData(const std::string& propName) const {
  auto found = _dataMap.find(propName);
  return found == _dataMap.end() ? std::span<const uint8_t>() : found->second;
}

void LibrarySerializeContext::TryRetrieveDataMap(rt::Object& root) {
  auto owner = rt::Cast<ILibraryStowbinable>(&root);
  if (owner.IsNull())
    throw rt::NotSupportedException("LibrarySerializeContext's parent has to be implement LibrarySerializeContext");
  rt::Ref<IStowbinDataLibrary> library = owner->GetLibrary();
  // Replaces the whole map, so bytes set earlier are dropped even where the owner has no library.
  _dataMap = library ? library->GetData(_key) : DataMap();
}

RT_CLASS(IStowbinDataLibrary);
RT_CLASS(ILibraryStowbinable);
RT_CLASS(EmptyStowbinDataLibrary, RT_BASES(IStowbinDataLibrary));
// The key is listed as serialized and the map is not; TryRetrieveDataMap fetches the map by that
// key.
RT_CLASS(LibrarySerializeContext, RT_BASES(SerializeContextBase), RT_FIELD(_key).Hidden().With(rt::Serialized));

}  // namespace Stowbin::SceneObjectFormatting
