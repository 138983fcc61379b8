/*
 * Turns a script variable reference into content text plus a list of engine objects, and back.
 * Of() wraps the reference in a temporary asset and writes that, while a resolver swaps each
 * engine object for its position in a list. Read() loads the text with a resolver over the same
 * list, so text and list belong together and the order of the list must not change.
 */
#include "world/simworld/StoredVariable.h"

#include <algorithm>
#include <charconv>

#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/DataAsset.h"
#include "engine/scene/content/SceneWriter.h"
#include "saving/stowbin-hybrid/Marks.h"

namespace Kestrum::Nimbo::SimWorld {

// What the text is the text of.
class VariableHolder : public rt::DataAsset {
  RT_OBJECT(VariableHolder)
  rt::Ref<::Quillfox::VariableReferenceBase> variable;
};

namespace {

// Serves both directions: writing fills the list through GetAddress, reading looks objects up
// through Resolve. An address is the decimal index in the list.
class Positions : public rt::Object, public rt::AssetResolver {
 public:
  RT_LOCAL_OBJECT(Positions, rt::AssetResolver)
  explicit Positions(std::vector<rt::Ref<rt::EngineObject>> objects = {}) : objects(std::move(objects)) {}
  rt::Ref<rt::EngineObject> Resolve(std::string_view address, const rt::Type& type) override {
    // Parsing leaves the value alone when it fails, so an address that is no number, or too large
    // a one, stays out of range and resolves to none.
    size_t position = objects.size();
    std::from_chars(address.data(), address.data() + address.size(), position);
    if (position >= objects.size() || !objects[position]) return nullptr;
    return objects[position]->GetType().IsSubclassOf(type) ? objects[position] : nullptr;
  }
  std::string GetAddress(rt::EngineObject& asset) override {
    // An object met again keeps its first position: A, B, A gives "0", "1", "0" and a list of two.
    auto found = std::ranges::find(objects, &asset, &rt::Ref<rt::EngineObject>::Get);
    if (found == objects.end()) found = objects.insert(found, rt::Ref(&asset));
    return std::to_string(found - objects.begin());
  }

  std::vector<rt::Ref<rt::EngineObject>> objects;
};

}  // namespace

StoredVariable StoredVariable::Of(const rt::Ref<::Quillfox::VariableReferenceBase>& variable) {
  if (!variable) return {};
  auto holder = rt::DataAsset::Create<VariableHolder>();
  holder->variable = variable;
  auto positions = rt::New<Positions>();
  StoredVariable stored{rt::SceneWriter(positions).WriteAsset(*holder)};
  // The list is complete only after WriteAsset has run, since writing is what fills it.
  stored.objects = std::move(positions->objects);
  holder->DestroyImmediate();
  return stored;
}

rt::Ref<::Quillfox::VariableReferenceBase> StoredVariable::Read() const {
  if (!text) return nullptr;
  auto holder = rt::Cast<VariableHolder>(
      rt::DataAsset::Load(rt::ContentText(*text, "a stored variable"), rt::New<Positions>(objects)));
  if (!holder) return nullptr;
  // Taken out before the holder is destroyed, as the holder serves only to load it.
  rt::Ref<::Quillfox::VariableReferenceBase> variable = holder->variable;
  holder->DestroyImmediate();
  return variable;
}

RT_CLASS(StoredVariable, STOWBIN_RECORD, STOWBIN_FIELD(0, text), STOWBIN_FIELD(1, objects));
RT_CLASS(VariableHolder, RT_BASES(rt::DataAsset), RT_FIELD(variable).With(rt::ByReference));

}  // namespace Kestrum::Nimbo::SimWorld
