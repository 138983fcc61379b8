/*
 * Keeps the loaded animations in named groups and finds them by name. Load and Find both bring in
 * the include library first, so its group stands at the front of _database. Load parses the whole
 * text before it touches a group, then merges the records by guid. ClearEverything also resets the
 * flag of the library, so the next Load or Find reads it again.
 */
#include "scene-tools/simple-animation/SimpleAnimationDatabase.h"

#include "engine/assets/Resources.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "foundation/ksjson/KSJson.h"

namespace Kestrum::Nimbo::SimpleAnim {
namespace {

using Group = std::vector<rt::Ref<SimpleAnimationData>>;

rt::OrderedMap<std::string, Group> _database;
bool _includeLibInitialized = false;
const rt::StateReset reset(&SimpleAnimationDatabase::ClearEverything);

void LoadIncludeLibrary() {
  // The flag is set before the work because Load below calls this function again, which would
  // otherwise never end. A missing resource is thus also reported once, not at each search.
  if (std::exchange(_includeLibInitialized, true)) return;
  const auto text = rt::Resources::Load<rt::TextAsset>("SimpleAnimation/include");
  if (!text) return rt::LogWarning("The resource SimpleAnimation/include is missing.");
  SimpleAnimationDatabase::Load(text->GetText(), "__incl__", SimpleAnimationDatabase::LoadStrategy::ClearBeforeLoad);
}

Group Parse(std::string_view json, const std::string& groupName) {
  const auto root = ::Kestrum::Brio::KSJson::DeserializeSafeMode(json);
  if (!root || !root->IsList() || root->IsDictionary()) {
    rt::LogError("无法加载SimpleAnimationData数据列表!");
    throw rt::InvalidDataException("The animations for the group " + groupName + " are no JSON array.");
  }
  Group loaded = root->AsArray<rt::Ref<SimpleAnimationData>>();
  if (std::erase_if(loaded, &SimpleAnimationData::IsEmpty) > 0)
    rt::LogError("Damaged animations were left out of the group " + groupName + ".");
  return loaded;
}

}  // namespace

void SimpleAnimationDatabase::Load(std::string_view jsonData, const std::string& groupName, LoadStrategy strategy) {
  LoadIncludeLibrary();
  if (groupName.empty()) throw rt::ArgumentException("A group needs a name.", "groupName");
  // Parsed before the group is made or cleared, so a text that throws leaves the database as it
  // was.
  const Group loaded = Parse(jsonData, groupName);
  Group& group = _database[groupName];
  if (strategy == LoadStrategy::ClearBeforeLoad) group.clear();
  for (const auto& data : loaded) {
    // Records added by this same loop are compared too. If a text has one guid twice, Override
    // keeps the last of them and the other strategies the first.
    const auto stored = std::ranges::find_if(group, [&](const auto& other) { return other->guid == data->guid; });
    if (stored == group.end())
      group.push_back(data);
    else if (strategy == LoadStrategy::Override)
      *stored = data;
  }
}

void SimpleAnimationDatabase::Load(std::span<const uint8_t> bytes, const std::string& groupName,
                                   LoadStrategy strategy) {
  Load(rt::DecodeText(bytes), groupName, strategy);
}

rt::Ref<SimpleAnimationData> SimpleAnimationDatabase::Find(const std::string& animationName,
                                                           const std::string& groupName) {
  LoadIncludeLibrary();
  for (const auto& [name, group] : _database) {
    if (!groupName.empty() && name != groupName) continue;
    for (const auto& data : group) {
      // A record without a name is an empty optional, which equals no text, not even an empty one.
      if (data->name == animationName) return data;
    }
  }
  return nullptr;
}

void SimpleAnimationDatabase::Clear(const std::string& groupName) { _database.erase(groupName); }

void SimpleAnimationDatabase::ClearEverything() {
  _database.clear();
  _includeLibInitialized = false;
}

}  // namespace Kestrum::Nimbo::SimpleAnim
