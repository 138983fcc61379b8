#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/RectTransform.h"
#include "services-2d/base/pool/SceneObjectPool.h"

namespace rt {
class Text;
}

// Labels that float over the scene and follow its objects.
//
//   object->AddComponent<TopTipsNode>()->SetText("walk");
namespace Kestrum::Modules::TopTips {

// One label: a text on a background that has its size. Without a text there is nothing to see.
class TopTipsText : public rt::Behaviour {
  RT_OBJECT(TopTipsText)
  rt::Ref<rt::Text> labelText;
  rt::Ref<rt::RectTransform> backgroundRectTransform;

  // The background follows in the next frame.
  void SetTextValue(const std::string& text);
  std::string GetTextValue() const;
  void UpdateBackgroundSize();

 protected:
  void OnFrame() override;

 private:
  bool hasChanged = false;
};

// Has a label at its object's place while it is enabled. The label follows ten times a second.
class TopTipsNode : public rt::Behaviour {
  RT_OBJECT(TopTipsNode)
  static constexpr float UpdateInterval = 0.1f;
  rt::Ref<TopTipsText> Target;  // the label

  // The label has the text again when the node is hidden and shown, and that of a copy has it too.
  void SetText(const std::string& value);
  void UpdateTargetPosition();

 protected:
  void OnEnabled() override;
  void OnDisabled() override;
  void OnLateFrame() override;

 private:
  std::string _text;
  float timer = 0;
};

// Gives the nodes their labels. They lie on one canvas, which survives scene loads; those of an overlay's elements lie
// on that overlay.
class TopTipsManager {
 public:
  using Pool = ::Kestrum::Pool::SceneObjectPool;

  // Both are made when somebody first asks for them.
  static const rt::Ref<rt::SceneObject>& GetTopTipCanvasSceneObject();
  static const rt::Ref<Pool>& GetTextNodePool();
  // A node that has a label gets no second one.
  static void AddTopTipsNode(const rt::Ref<TopTipsNode>& node);
  static void RemoveTopTipsNode(const rt::Ref<TopTipsNode>& node);
  // Destroys the canvas and all labels. Nodes get new ones when they are enabled again.
  static void ClearEverything();

 private:
  static rt::Ref<rt::SceneObject> CreateOrRetrieveCanvas();
  static rt::Ref<Pool> CreateTextNodePool();
};

}  // namespace Kestrum::Modules::TopTips
