/*
 * Lends pooled options that lead the serializer to a context, builds keys, and looks up libraries
 * by name.
 */
#include "saving/stowbin-hybrid/scene-objects/SerializationHelper.h"

#include "engine/core/StateReset.h"
#include "saving/stowbin-hybrid/internal/OptionsPool.h"

namespace Stowbin::SceneObjectFormatting {
namespace {

constexpr auto Pool = Internal::GetOptionsPool<SerializeServiceProvider>;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { Pool().Clear(); });

void SetProvider(const SerializerOptions& options, const rt::Ref<SerializeContextBase>& context) {
  if (auto provider = rt::Cast<SerializeServiceProvider>(options.serviceProvider)) {
    provider->Context = context;
    // Without the empty name, a next user whose first property has the same name would go on from
    // the old count of references.
    provider->SetPropName({});
  }
}

}  // namespace

rt::Ref<SerializerOptions> SerializationHelper::RentOptions(const rt::Ref<SerializeContextBase>& context) {
  rt::Ref<SerializerOptions> options = Pool().Get();
  SetProvider(*options, context);
  return options;
}

void SerializationHelper::ReturnOptions(const rt::Ref<SerializerOptions>& options) {
  SetProvider(*options, nullptr);
  Pool().Release(options);
}

std::string SerializationHelper::BuildKey(std::string_view baseKey, std::string_view propName) {
  return fmt::format("{}{}{}", baseKey, baseKey.find('@') == std::string_view::npos ? '@' : '.', propName);
}

void SerializationHelper::GetStowbinLibraryByName(rt::Ref<IStowbinDataLibrary>& slot, const std::string& name) {
  if (!slot) slot = StowbinDataLibraryMan::GetLibrary(name);
  if (slot) return;
  rt::LogException(std::make_exception_ptr(StowbinDataLibraryNotFoundException(name)));
  slot = rt::New<EmptyStowbinDataLibrary>();
}

}  // namespace Stowbin::SceneObjectFormatting
