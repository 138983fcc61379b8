#include "games-2d/screens/TopTips.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"
#include "foundation/union/DidavUrezi.h"
#include "services-2d/base/MonoSingleton.h"

RT_CLASS(Kestrum::Modules::TopTips::TopTipsText, RT_BASES(rt::Behaviour), RT_FIELD(labelText),
         RT_FIELD(backgroundRectTransform));
RT_CLASS(Kestrum::Modules::TopTips::TopTipsNode, RT_BASES(rt::Behaviour), RT_FIELD(_text).Hidden().With(rt::Serialized),
         RT_METHOD(SetText));

namespace Kestrum::Modules::TopTips {
namespace {

constexpr rt::Vector2 kMargin{20, 10};  // of the background around the text

std::vector<rt::Ref<TopTipsNode>> topTipsNodes;  // those that have a label
rt::Ref<rt::SceneObject> canvasObject;
rt::Ref<TopTipsManager::Pool> textNodePool;

const rt::StateReset reset([] {
  std::exchange(topTipsNodes, {});
  canvasObject = nullptr;
  textNodePool = nullptr;
});

rt::Ref<rt::SceneObject> CreateSceneObject(const char* path) {
  return rt::Copy(rt::Resources::Load<rt::SceneObject>(path));
}

}  // namespace

// ---- TopTipsText

void TopTipsText::SetTextValue(const std::string& text) {
  if (!labelText || labelText->GetText() == text) return;
  labelText->SetText(text);
  hasChanged = true;
}

std::string TopTipsText::GetTextValue() const { return labelText ? labelText->GetText() : ""; }

void TopTipsText::UpdateBackgroundSize() {
  if (!labelText || !backgroundRectTransform) return;
  const rt::Vector2 size{labelText->GetPreferredWidth(), labelText->GetPreferredHeight()};
  backgroundRectTransform->SetSizeDelta(labelText->GetText().empty() ? rt::Vector2() : size + kMargin);
}

void TopTipsText::OnFrame() {
  if (std::exchange(hasChanged, false)) UpdateBackgroundSize();
}

// ---- TopTipsNode

void TopTipsNode::OnEnabled() {
  TopTipsManager::AddTopTipsNode(this);
  // The label may be one that another has left.
  SetText(_text);
  UpdateTargetPosition();
}
void TopTipsNode::OnDisabled() { TopTipsManager::RemoveTopTipsNode(this); }

void TopTipsNode::SetText(const std::string& value) {
  _text = value;
  if (Target) Target->SetTextValue(value);
}

void TopTipsNode::UpdateTargetPosition() {
  if (Target) Target->GetTransform()->SetPosition(GetTransform()->GetPosition());
}

void TopTipsNode::OnLateFrame() {
  timer += rt::Time::GetDeltaTime();
  if (timer < UpdateInterval) return;
  timer -= UpdateInterval;
  UpdateTargetPosition();
}

// ---- TopTipsManager

rt::Ref<rt::SceneObject> TopTipsManager::CreateOrRetrieveCanvas() {
  const auto object = CreateSceneObject("Prefabs/TopTipCanvas");
  Framework::Base::Singleton::detail::PlaceUnderBoot(object);
  object->GetComponent<rt::Canvas>()->SetWorldCamera(rt::Camera::GetMain());
  object->SetActive(true);
  return object;
}

rt::Ref<TopTipsManager::Pool> TopTipsManager::CreateTextNodePool() {
  const auto& parent = GetTopTipCanvasSceneObject()->GetTransform();
  const auto original = CreateSceneObject("Prefabs/TopTipText");
  original->GetTransform()->SetParent(parent, false);
  original->GetTransform()->SetLocalScale(rt::Vector3::One());
  original->SetActive(false);
  return rt::New<Pool>(rt::New<Factory::SceneObjectFactory>(original, parent));
}

const rt::Ref<rt::SceneObject>& TopTipsManager::GetTopTipCanvasSceneObject() {
  if (!canvasObject) {
    // The labels have gone with the canvas.
    textNodePool = nullptr;
    canvasObject = CreateOrRetrieveCanvas();
    Zaziv::DidavUrezi::GetGameExitToken().Register(&TopTipsManager::ClearEverything);
  }
  return canvasObject;
}

const rt::Ref<TopTipsManager::Pool>& TopTipsManager::GetTextNodePool() {
  GetTopTipCanvasSceneObject();
  if (!textNodePool) {
    textNodePool = CreateTextNodePool();
    textNodePool->IsRest = true;
  }
  return textNodePool;
}

void TopTipsManager::AddTopTipsNode(const rt::Ref<TopTipsNode>& node) {
  if (std::find(topTipsNodes.begin(), topTipsNodes.end(), node) != topTipsNodes.end()) return;
  topTipsNodes.push_back(node);
  const rt::Ref<rt::SceneObject> label = GetTextNodePool()->Request();
  // An overlay lies over all that a camera sees, and has places of its own.
  const auto canvas = node->GetComponentInParent<rt::Canvas>();
  const bool isOnOverlay = canvas && canvas->GetEffectiveMode() == rt::CanvasMode::Overlay;
  const auto parent = isOnOverlay ? canvas->GetRootCanvas()->GetSceneObject() : GetTopTipCanvasSceneObject();
  label->GetTransform()->SetParent(parent->GetTransform(), false);
  label->SetActive(true);
  node->Target = label->GetComponent<TopTipsText>();
}

void TopTipsManager::RemoveTopTipsNode(const rt::Ref<TopTipsNode>& node) {
  if (std::erase(topTipsNodes, node) == 0) return;
  if (const auto label = std::exchange(node->Target, nullptr); label && textNodePool)
    textNodePool->Return(label->GetSceneObject());
}

void TopTipsManager::ClearEverything() {
  // The labels live until the frame ends, and no new pool may get them.
  for (const auto& node : topTipsNodes) {
    if (const auto label = std::exchange(node->Target, nullptr)) rt::Destroy(label->GetSceneObject());
  }
  textNodePool = nullptr;
  rt::Destroy(std::exchange(canvasObject, nullptr));
}

}  // namespace Kestrum::Modules::TopTips

// Keeps the canvas on its object in front of the main camera when scenes change.
class TopTipsCanvas : public rt::Behaviour {
  RT_OBJECT(TopTipsCanvas)

 private:
  void OnEnabled() override {
    rt::SceneManager::ActiveSceneChanged.Remove({rt::WeakRef(this), &TopTipsCanvas::OnActiveSceneChanged});
    rt::SceneManager::ActiveSceneChanged.Add({rt::WeakRef(this), &TopTipsCanvas::OnActiveSceneChanged});
  }

  void OnDisabled() override {
    rt::SceneManager::ActiveSceneChanged.Remove({rt::WeakRef(this), &TopTipsCanvas::OnActiveSceneChanged});
  }

  void OnActiveSceneChanged(const rt::Ref<rt::Scene>&, const rt::Ref<rt::Scene>&) {
    const auto canvas = GetComponent<rt::Canvas>();
    if (const auto camera = rt::Camera::GetMain(); camera && canvas) canvas->SetWorldCamera(camera);
  }
};
RT_CLASS(TopTipsCanvas, RT_BASES(rt::Behaviour));

// Stands in the scene "TopTipsTest", whose button loads that scene anew.
class TopTipsTest : public rt::Behaviour {
  RT_OBJECT(TopTipsTest)
  void OnButtonClick() { rt::SceneManager::LoadScene("TopTipsTest"); }
};
RT_CLASS(TopTipsTest, RT_BASES(rt::Behaviour), RT_METHOD(OnButtonClick));
