#include "games/toybox/Burst.h"

#include "engine/core/Describe.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/tasks/Time.h"

namespace Toybox {

static constexpr float kSeconds = 1.1f;

void Burst::Play(rt::Vector3 place) {
  for (int i = 0; i < count; ++i) {
    auto object = rt::New<rt::SceneObject>("Piece");
    object->GetTransform()->SetParent(GetTransform(), false);
    object->GetTransform()->SetPosition(place);
    object->GetTransform()->SetLocalScale({});
    object->AddComponent<rt::SpriteRenderer>()->sprite = picture;
    // Spread like a fan, every other one slower.
    float angle = (float(i) + 0.5f) / float(count) * rt::kPi;
    _pieces.push_back(
        {object, rt::Vector3{std::cos(angle) * 2.6f, 0.6f + std::sin(angle) * 2, -0.5f} * (i % 2 ? 1 : 0.7f)});
  }
}

void Burst::OnFrame() {
  float seconds = float(rt::Time::GetDeltaTime());
  for (Piece& piece : _pieces) {
    piece.age += seconds;
    piece.speed *= std::max(1 - 1.5f * seconds, 0.0f);
    piece.object->GetTransform()->Translate(piece.speed * seconds, rt::Space::World);
    float size = std::sin(rt::Clamp01(piece.age / kSeconds) * rt::kPi) * 0.5f;
    piece.object->GetTransform()->SetLocalScale({size, size, 1});
    if (piece.age >= kSeconds) rt::Destroy(piece.object);
  }
  std::erase_if(_pieces, [](const Piece& piece) { return piece.age >= kSeconds; });
}

}  // namespace Toybox

RT_CLASS(Toybox::Burst, RT_BASES(rt::Behaviour), RT_FIELD(picture), RT_FIELD(count));
