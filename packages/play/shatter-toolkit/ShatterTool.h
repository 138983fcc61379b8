#pragma once
#include "engine/math/Shapes.h"
#include "engine/physics/RigidBody.h"
#include "play/shatter-toolkit/Hulls.h"

namespace Kestrum::Nimbo::ShatterToolkit {

// Which of a piece's components are fitted to it: both its mesh collider and its body, or all but those named.
enum class RetainComponentType : int32_t {
  切割对象组件全部保留 = 0,
  移除MeshCollider = 1,
  移除Rigidbody = 2,
  移除MeshCollider和Rigidbody = 3
};
RT_ENUM(RetainComponentType, 切割对象组件全部保留, 移除MeshCollider, 移除Rigidbody, 移除MeshCollider和Rigidbody)

// Breaks its object into copies that each have a piece of the mesh, their share of the mass, and the object's motion.
// It needs a MeshFilter beside it, and a UvMapper to fill the cuts. The mesh must be closed: a leaf on an apple needs
// both its sides. Nothing breaks before the component has started. Only a MeshCollider is fitted to the pieces: with
// another kind they burst apart, which cut fruit may count on.
class ShatterTool : public rt::Behaviour {
  RT_OBJECT(ShatterTool)
  using Pieces = std::vector<rt::Ref<rt::SceneObject>>;
  RetainComponentType retainComponentType{};
  // Pushes the second piece along x, or all pieces apart; see SetDataInSpecial.
  bool IsAddForce = false;
  rt::Vector3 ExtraForce;

  // Each Shatter raises the generation, and none happens at the limit.
  int32_t GetGeneration() const { return generation; }
  void SetGeneration(int32_t value) { generation = std::max(value, 1); }
  int32_t GetGenerationLimit() const { return generationLimit; }
  void SetGenerationLimit(int32_t value) { generationLimit = std::max(value, 1); }
  bool IsFirstGeneration() const { return generation == 1; }
  bool IsLastGeneration() const { return generationLimit <= generation; }
  int32_t GetCuts() const { return cuts; }
  void SetCuts(int32_t value) { cuts = std::max(value, 1); }
  bool GetFillCut() const { return fillCut; }
  void SetFillCut(bool value) { fillCut = value; }
  // The object's components get the message "PreSplit" with the planes, and "PostSplit" with the pieces.
  bool GetSendPreSplitMessage() const { return sendPreSplitMessage; }
  void SetSendPreSplitMessage(bool value) { sendPreSplitMessage = value; }
  bool GetSendPostSplitMessage() const { return sendPostSplitMessage; }
  void SetSendPostSplitMessage(bool value) { sendPostSplitMessage = value; }
  HullType GetInternalHullType() const { return internalHullType; }
  void SetInternalHullType(HullType value) { internalHullType = value; }
  void SetDataInSpecial(bool isMoveAll, float strength) {
    std::tie(_isMoveAll, _strength) = std::pair(isMoveAll, strength);
  }
  // Returns the middle of the mesh's box, in the world.
  rt::Vector3 GetCenter() const { return GetTransform()->TransformPoint(center); }
  void CalculateCenter();

  // Splits by planes of chance through a point of the world.
  void Shatter(rt::Vector3 point);
  // Splits by planes of the world, and destroys the object. One that cannot be split, or is too thin, stays, and
  // nothing is returned.
  Pieces Split(const std::vector<rt::Plane>& planes);
  // The same, but the object stays, without its mesh.
  Pieces SplitIngredient(const std::vector<rt::Plane>& planes);

 protected:
  void OnStarted() override;

 private:
  bool CanSplit(const std::vector<rt::Plane>& planes, bool needsMapper) const;
  Pieces Break(const std::vector<rt::Plane>& planes);
  std::vector<IHull::Ptr> CreateNewHulls(const std::vector<rt::Plane>& planes) const;
  Pieces CreateNewObjects(const std::vector<IHull::Ptr>& hulls);
  void FitPhysics(rt::SceneObject& piece, const rt::Ref<rt::Mesh>& mesh, float share) const;
  void Push(rt::RigidBody& body) const;

  int32_t generation = 1, generationLimit = 3, cuts = 2;
  bool fillCut = true, sendPreSplitMessage = false, sendPostSplitMessage = false;
  HullType internalHullType = HullType::FastHull;
  IHull::Ptr hull;
  rt::Vector3 center;
  bool _isMoveAll = false;
  float _strength = 2;
  int32_t temp = 0;  // the number of pieces that it has made
};

}  // namespace Kestrum::Nimbo::ShatterToolkit
