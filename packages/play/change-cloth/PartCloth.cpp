/*
 * Fits a fresh copy of a garment part to a character. A part with a bone path is hung on that bone
 * whole. A skinned part instead merges its extra bones into the character's skeleton, points its
 * meshes at the character's bones, moves them under the character and discards the rest of the
 * copy. Either way, what stays is entered in the ClothReference, where Make and PutOn find what to
 * mark and show.
 */
#include "play/change-cloth/PartCloth.h"

#include <deque>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "play/change-cloth/ChangeClothesRole.h"

namespace Kestrum::Nimbo::ChangeCloth {

RT_CLASS(PartCloth, RT_BASES(rt::Component), RT_FIELD(_clothName), RT_FIELD(_clothInfo), RT_PROPERTY(ClothName),
         RT_PROPERTY(BodyKey), RT_PROPERTY(ClothBonePath));

namespace {

using Node = rt::Ref<rt::Transform>;

// Builds the path from the bottom up. For Hand in Hip/Arm/Hand with Hip as the root left out,
// "Hand" becomes "Arm/Hand" and Hip ends the walk. If no root is met, the path starts at the top
// of the hierarchy. A null node has no path at all.
template <class IsRoot>
std::optional<std::string> BuildPath(Node node, bool includeRoot, IsRoot isRoot) {
  if (!node) return std::nullopt;
  std::string path;
  for (bool first = true; node; node = node->GetParent(), first = false) {
    if (!isRoot(node) || includeRoot) path.insert(0, first ? node->GetName() : node->GetName() + "/");
    if (isRoot(node)) break;
  }
  return path;
}

// Bones that only the garment has join the character's skeleton at the matching place.
void CombineTransforms(const Node& roleRoot, const Node& clothRoot) {
  for (std::deque open{std::pair(roleRoot, clothRoot)}; !open.empty(); open.pop_front()) {
    auto [roleBone, clothBone] = open.front();
    // Extra bones are set aside first, since moving one changes the list of children being walked.
    // Each takes its whole subtree along.
    std::vector<Node> extra;
    for (const Node& child : clothBone->GetChildren()) {
      if (Node twin = roleBone->Find(child->GetName()))
        open.emplace_back(twin, child);
      else
        extra.push_back(child);
    }
    for (const Node& child : extra) child->SetParent(roleBone, false);
  }
}

}  // namespace

void PartCloth::ChangeCloth(const rt::Ref<ChangeClothesRole>& role, const rt::Ref<ClothReference>& reference) {
  const Node roleRoot = role->GetRootBone();
  if (!GetClothBonePath().empty()) return HangOnBone(roleRoot, *reference);

  _clothInfo.Init(GetTransform(), roleRoot);
  CombineTransforms(roleRoot, _clothInfo.RootBone);
  const auto skins = _clothInfo.GetClothDecorations();
  // Every bone is replaced before any mesh moves: FindReplaceBone may throw, and Make then
  // discards the meshes together with the copy.
  for (const auto& skin : skins) {
    for (Node& bone : skin->bones) bone = FindReplaceBone(bone, roleRoot);
    if (skin->rootBone) skin->rootBone = FindReplaceBone(skin->rootBone, roleRoot);
  }
  // All bones fit.
  for (const auto& skin : skins) {
    skin->GetTransform()->SetParent(role->GetTransform(), false);
    reference->Update(GetBodyKey(), skin->GetSceneObject());
  }
  Discard(GetSceneObject());
}

void PartCloth::HangOnBone(const Node& roleRoot, ClothReference& reference) {
  Node bone = roleRoot->Find(GetClothBonePath());
  if (!bone) {
    rt::LogError("换装：根骨骼:" + roleRoot->GetName() + "不存在该路径节点:" + GetClothBonePath());
    return Discard(GetSceneObject());
  }
  const Node& node = GetTransform();
  node->SetParent(bone, false);
  node->SetLocalPosition({});
  node->SetLocalRotation(rt::Quaternion::Identity());
  node->SetLocalScale(rt::Vector3::One());
  reference.Update(GetBodyKey(), GetSceneObject());
}

// The path is taken by name because the garment's root is another object than `roleRoot` but has
// the same name. The garment's Hip/Arm gives "Arm", which is looked up below the character's Hip.
// The root itself would give an empty path, so it is handled first.
Node PartCloth::FindReplaceBone(const Node& bone, const Node& roleRoot) const {
  if (bone == _clothInfo.RootBone) return roleRoot;
  std::string path = GetRelativePathByName(bone, roleRoot, false).value_or("");
  if (path.empty())
    throw rt::ArgumentNullException("path", "换装：看到这个异常，八成是骨骼获取出问题了。" +
                                                (bone ? bone->GetName() : "") + "," + roleRoot->GetName());
  Node roleBone = roleRoot->Find(path);
  if (!roleBone) throw rt::ArgumentNullException("roleBone", "换装：看到这个异常，一般是相对路径有问题:" + path);
  return roleBone;
}

std::optional<std::string> PartCloth::GetRelativePath(const Node& transform, const Node& rootParent,
                                                      bool isIncludeRoot) {
  return BuildPath(transform, isIncludeRoot, [&](const Node& node) { return node == rootParent; });
}

std::optional<std::string> PartCloth::GetRelativePathByName(const Node& transform, const Node& rootParent,
                                                            bool isIncludeRoot) {
  return BuildPath(transform, isIncludeRoot,
                   [&](const Node& node) { return node->GetName() == rootParent->GetName(); });
}

}  // namespace Kestrum::Nimbo::ChangeCloth
