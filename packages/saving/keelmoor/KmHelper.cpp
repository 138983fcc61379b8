/*
 * Paths and serializers are found by walking up the parents of a node: a path is built from the
 * root down, and the serializer is that of the nearest root. Changes go from the setters through
 * these functions to the serializer's policy methods, and are dropped where no serializer is
 * found. During a save or load pass, the hooks instead use the serializer and context they are
 * given, and lengthen the context's path while they visit a child.
 */
#include "saving/keelmoor/KmHelper.h"

#include "engine/core/text/Text.h"

namespace Keelmoor {
namespace {

[[noreturn]] void ThrowTooDeep() { throw rt::StackOverflowException("The save tree is too deep."); }

// Recurses to the root before it pushes anything, so that the segments come from the top down.
void PushPath(const rt::Ref<ISavable>& node, PathBuilder& path, int depth) {
  if (!node) return;
  // No path of so many segments would fit, and parents may form a circle.
  if (depth > PathBuilder::defaultMaxLength) ThrowTooDeep();
  rt::Ref<ISavable> parent = node->GetKmParent();
  PushPath(parent, path, depth + 1);
  // The ancestors have passed this check already, so the parent path that its error message needs
  // can be built without failing on an empty id again.
  KmHelper::TryThrowOnKmIdEmpty(node);
  // The parent decides how the segment is joined: as a collection's item below a collection, else
  // as a property. A root has no parent and counts as a property.
  path.Push(KmHelper::GetSegment(node), KmHelper::GetPathType(parent));
}

}  // namespace

void KmHelper::SetChild(Node parent, Node child) {
  if (!child) return;
  if (rt::IsBlank(child->GetKmId())) throw rt::NullReferenceException("KmId");
  // Must come before SetParent, since the former path is found through the old parent. Setting the
  // same parent again leaves the noted place as it is.
  if (child->GetKmParent() != parent) KeepFormerPlace(*child);
  child->SetParent(std::move(parent));
}

void KmHelper::KeepFormerPlace(ISavable& node) {
  auto* place = node.FormerPlace();
  // Without a parent there is no place to leave, and with an empty id the path below would throw.
  if (!place || !node.GetKmParent() || node.GetKmId().empty()) return;
  rt::Ref<Serializer> store = GetSerializer(&node);
  if (!store) return;
  // What can be taken along is what lies there now. A save that waits could write another record there. Otherwise nobody
  // waits: a backup may be under way.
  if (rt::Ref<AsyncIO> queue = store->GetAsyncIO(); queue->GetHasJobsToRun()) queue->ForceRun();
  PathBuilder path;
  *place = std::make_shared<StoredPlace>(store, std::string(GetSavePathAsSpan(&node, path)));
}

rt::Ref<Serializer> KmHelper::GetSerializer(Node savable) {
  constexpr int kMaxDepth = 100;
  for (int depth = 0; savable; savable = savable->GetKmParent()) {
    // The node itself counts, so the 101st node of a chain throws. This also ends a circle of
    // parents.
    if (++depth > kMaxDepth) ThrowTooDeep();
    // The nearest root decides even when it has no serializer; the search doesn't go on above it.
    if (auto root = rt::Cast<ISerializeRoot>(savable)) return root->GetSerializer();
  }
  return nullptr;
}

std::string KmHelper::GetSegment(const Node& node) {
  // A root "a.b" gives "a%2Eb", while a child with that id keeps "a.b".
  return node->GetKmParent() ? node->GetKmId() : EscapeKmId(node->GetKmId());
}

PathBuilder::Type KmHelper::GetPathType(const Node& obj) {
  return obj && obj->IsCollection() ? PathBuilder::Type::Collection : PathBuilder::Type::Property;
}

std::string_view KmHelper::GetSavePathAsSpan(const Node& savable, PathBuilder& pathBuilder) {
  // Segments are only appended, so any left in the builder would stand before the root's and give
  // a wrong path.
  if (!pathBuilder.IsEmpty()) throw rt::ArgumentNullException("pathBuilder is not empty");
  PushPath(savable, pathBuilder, 0);
  return pathBuilder.AsSpan();
}

std::string_view KmHelper::GetParentPathAsSpan(const Node& savable, PathBuilder& pathBuilder) {
  return GetSavePathAsSpan(savable ? savable->GetKmParent() : nullptr, pathBuilder);
}

void KmHelper::TryThrowOnKmIdEmpty(const Node& obj) {
  if (!obj) throw rt::NullReferenceException("km");
  if (!obj->GetKmId().empty()) return;
  if (!obj->GetKmParent()) throw rt::ArgumentException("KmId");
  PathBuilder path;
  GetParentPathAsSpan(obj, path);
  throw rt::ArgumentNullException("The child object of " + path.ToString() + " has a empty KmId");
}

void KmHelper::SaveIfRoot(const Node& savable) {
  if (savable->GetKmParent()) return;
  if (auto serializer = GetSerializer(savable)) serializer->FreshSaveByPolicy({savable, savable->AsObject().GetType()});
}

void KmHelper::SaveProperty(const Node& owner, std::string_view name, const SavedValue& value) {
  if (auto serializer = GetSerializer(owner))
    serializer->FreshSaveByPolicy(owner, name, value, PathBuilder::Type::Property);
}

void KmHelper::ReplaceProperty(const Node& owner, std::string_view name, const SavedValue& value) {
  // The deletion is handed over before the save. Both concern the same path, so the other way
  // round it would take what the new value has just written.
  ReplaceInside(owner, name, rt::Cast<ISavable>(value.value.GetObject()));
  SaveProperty(owner, name, value);
}

void KmHelper::ReplaceInside(const Node& owner, std::string_view name, const Node& record) {
  auto serializer = GetSerializer(owner);
  if (!serializer) return;
  // The action holds its own copy of the name and a reference to the record, so it doesn't depend
  // on the caller's variables if it runs later.
  auto clear = [serializer = &*serializer, name = std::string(name), record](SerializeContext& ctx) {
    serializer->DeleteAll(ctx, name, PathBuilder::Type::Property);
    // An earlier save may have written some of it already.
    if (record) record->SetDirty(true, true);
  };
  serializer->FreshActionByPolicy(owner, clear);
}

void KmHelper::TryUpdateId(Node savable, std::string_view oldId) {
  if (auto serializer = GetSerializer(savable)) serializer->FreshUpdateIdByPolicy(savable, oldId);
}

void KmHelper::TryUpdateOrder(Node savable, int order) {
  if (auto serializer = GetSerializer(savable)) serializer->FreshUpdateOrderByPolicy(savable, order);
}

void KmHelper::TrySaveSeperatedProperty(Node savable, Serializer* serializer, SerializeContext& ctx,
                                        std::string_view propName, const SavedValue& value) {
  // The id is already the record's segment in its path, so it gets no record of its own.
  if (savable && serializer && propName != "KmId")
    serializer->Save(savable, ctx, propName, value, PathBuilder::Type::Property);
}

void KmHelper::PropertyAfterSerialize(Node child, Serializer& serializer, SerializeContext& ctx,
                                      std::string_view propName) {
  if (!child) return;
  // The variable keeps the name on the shared path until the scope ends. Without it the child's
  // separate members would be written at the owner's own path.
  auto segment = ctx.Path->UsePush(propName, PathBuilder::Type::Property);
  child->AfterSerialize(serializer, ctx);
}

void KmHelper::PropertyAfterDeserialize(Node child, Serializer& serializer, SerializeContext& ctx,
                                        std::string_view propName) {
  if (!child) return;
  // Pushes the same segment as PropertyAfterSerialize, so that the child reads where it was
  // written.
  auto segment = ctx.Path->UsePush(propName, PathBuilder::Type::Property);
  child->AfterDeserialize(serializer, ctx);
}

}  // namespace Keelmoor
