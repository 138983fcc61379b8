#pragma once
#include "saving/keelmoor/Serializer.h"

namespace Keelmoor {

// What the setters and hooks of savable records call: it links the nodes of a tree, finds their paths and their
// serializer, and decides what a change writes. Outside a tree with a serializer, changes stay in memory.
class KmHelper {
 public:
  using Node = rt::Ref<ISavable>;

  // T is a class, or the type of a variable, as Ref<Door> or int.
  template <class T>
  static constexpr bool CheckIsSavable() {
    return std::derived_from<T, ISavable> || std::is_convertible_v<T, Node>;
  }
  template <class T>
  static constexpr bool CheckIsSaveWithOrder() {
    return std::derived_from<T, ISaveWithOrder> || std::is_convertible_v<T, rt::Ref<ISaveWithOrder>>;
  }

  // Makes `parent` the parent of a savable child, which takes its record along, and leaves other values alone.
  // NullReferenceException where the child's id is blank.
  static void SetChild(Node parent, Node child);
  template <class T>
  requires(!std::is_convertible_v<T, Node>) static void SetChild(Node parent, const T& child) {
    if constexpr (requires { child.GetObject(); }) SetChild(std::move(parent), rt::Cast<ISavable>(child.GetObject()));
  }
  // Notes where a record lies that is about to leave its parent for another one, or that nothing is left there to take
  // along. SetChild does the first; whoever takes the record from its parent before that does it then.
  static void KeepFormerPlace(ISavable& node);
  static void ForgetFormerPlace(ISavable& node) {
    if (auto* place = node.FormerPlace()) place->reset();
  }
  // Returns the serializer of the first root at or above the node, none without one. StackOverflowException where the
  // chain goes on beyond 100 nodes.
  static rt::Ref<Serializer> GetSerializer(Node savable);

  // Returns the node's own segment of its path: its id, or for a root, whose id may be any text, that made safe.
  static std::string GetSegment(const Node& node);
  // Returns the type of the segments that follow the node's own.
  static PathBuilder::Type GetPathType(const Node& obj);
  // These fill an empty builder and return its text, which is empty for an absent node.
  static std::string_view GetSavePathAsSpan(const Node& savable, PathBuilder& pathBuilder);
  static std::string_view GetParentPathAsSpan(const Node& savable, PathBuilder& pathBuilder);
  static void TryThrowOnKmIdEmpty(const Node& obj);

  // A record's setters call these three, as do its handlers of a child's change. The first saves a root whole; any other
  // record is left to its owner, who hears of the change.
  static void SaveIfRoot(const Node& savable);
  // Saves a separated property alone.
  static void SaveProperty(const Node& owner, std::string_view name, const SavedValue& value);
  // The same for another record than before, which gets nothing of what lay below that one.
  static void ReplaceProperty(const Node& owner, std::string_view name, const SavedValue& value);
  // Deletes what the former record of a property has saved separately, where that record lies inside the owner's. The
  // new one, which may be absent, writes its own with the owner's next save.
  static void ReplaceInside(const Node& owner, std::string_view name, const Node& record);
  static void TryUpdateId(Node savable, std::string_view oldId);
  static void TryUpdateOrder(Node savable, int order);

  // Writes a separated property, or deletes its record when the value is absent. A record's AfterSerialize calls this.
  static void TrySaveSeperatedProperty(Node savable, Serializer* serializer, SerializeContext& ctx,
                                       std::string_view propName, const SavedValue& value);
  // These carry a pass into a child that lies inside the record's body, for the members that it saves separately.
  static void PropertyAfterSerialize(Node child, Serializer& serializer, SerializeContext& ctx,
                                     std::string_view propName);
  static void PropertyAfterDeserialize(Node child, Serializer& serializer, SerializeContext& ctx,
                                       std::string_view propName);
};

}  // namespace Keelmoor
