#include "play/write-core/WriteWord.h"

#include "engine/core/Describe.h"
#include "engine/graphics/Immediate.h"
#include "engine/physics/MeshCollider.h"
#include "engine/scene/content/Authored.h"
#include "rendering/corvane/rendering/generators/ExecuteAtOnce.h"

namespace ChineseCharacters {

RT_CLASS(WordPointData, RT_FIELD(Index), RT_FIELD(LineIndex), RT_FIELD(OriginalPosition), RT_FIELD(Progress),
         RT_FIELD(ProjectPosition));
RT_CLASS(IWordMesh, RT_BASES(rt::Component, rt::ISaveCallbacks), RT_FIELD(PathLength), RT_FIELD(StrokeProgress),
         RT_FIELD(PathPointDatas), RT_FIELD(_savedPathPoints).As("PathPoints").Hidden().With(rt::Serialized),
         RT_FIELD(_savedVertices).As("Vertices").Hidden().With(rt::Serialized));
RT_CLASS(WordMesh, RT_BASES(IWordMesh), RT_FIELD(WordMeshFilter), RT_FIELD(WordMeshRender),
         RT_FIELD(_textureSize).Hidden().With(rt::Serialized), RT_FIELD(_savedTexture).Hidden().With(rt::Serialized));
RT_CLASS(WordMeshMuti, RT_BASES(IWordMesh), RT_FIELD(SubStrokes));
RT_CLASS(WriteWord, RT_BASES(rt::Component), RT_FIELD(Strokes), RT_FIELD(WordMeshMutis));

using rt::Color, rt::Ref, rt::Vector2, rt::Vector3;

void IWordMesh::BeforeSave() {
  _savedPathPoints = PathPoints ? *PathPoints : std::vector<Vector3>();
  _savedVertices = Vertices ? *Vertices : std::vector<Vector3>();
}

void IWordMesh::AfterLoad() {
  if (!_savedPathPoints.empty()) PathPoints = std::make_shared<std::vector<Vector3>>(std::move(_savedPathPoints));
  if (!_savedVertices.empty()) Vertices = std::make_shared<std::vector<Vector3>>(std::move(_savedVertices));
}

void WordMesh::BeforeSave() {
  IWordMesh::BeforeSave();
  _savedTexture = nullptr;
  if (!_drawTexture) return;
  _savedTexture = CreateRenderTexture(_drawTexture->GetWidth(), _drawTexture->GetHeight());
  ::Corvane::Rendering::ExecuteAtOnce([&](rt::CommandBuffer& command) { command.Blit(_drawTexture, _savedTexture); });
}

void WordMesh::AfterLoad() {
  IWordMesh::AfterLoad();
  if (!_savedTexture) return;
  _drawTexture = std::exchange(_savedTexture, nullptr);
  // The renderer may be loaded later, and have the original's own material until then.
  ShowOnCopyOf(WordMeshRender->GetSharedMaterial());
}

void WordMesh::InitMaterial(const Ref<rt::Material>& material) {
  if (!material) return;
  const Ref<rt::Material> current = WordMeshRender->GetSharedMaterial();
  if (current && current->GetShader() == material->GetShader()) return;
  ShowOnCopyOf(material);
}

void WordMesh::ShowOnCopyOf(const Ref<rt::Material>& material) {
  const Ref<rt::Material> copy = material->Clone();
  if (_drawTexture) copy->SetMainTexture(_drawTexture);
  WordMeshRender->SetMaterial(copy);
}

void WordMesh::Init(Color color, const Ref<rt::Material>& material) {
  InitMaterial(material);
  if (!_drawTexture) {
    const Ref<rt::RenderTexture> texture = CreateRenderTexture(rt::ToInt(_textureSize.x), rt::ToInt(_textureSize.y));
    WordMeshRender->GetMaterial()->SetMainTexture(texture);
    _drawTexture = texture;
  }
  const bool isUnset = rt::NearlyEqual(rt::Vector4{color.r, color.g, color.b, color.a}, {});
  CleanTexture(_drawTexture, isUnset ? Color::White() : color);
}

const Ref<rt::RenderTexture>& WordMesh::RequireTexture() const {
  if (!_drawTexture) throw rt::InvalidOperationException("The stroke '" + GetName() + "' has no texture before Init.");
  return _drawTexture;
}

void WordMesh::Write(std::span<const Vector2> uvPos, const Ref<rt::Material>& penMaterial) {
  constexpr float kPenScale = 0.4f;
  std::vector<Vector2> pixels;
  for (Vector2 uv : uvPos) pixels.push_back(uv * _textureSize);
  DrawBrush(pixels, _drawTexture, penMaterial, kPenScale);
}

void WordMesh::DrawBrush(std::span<const Vector2> uv, const Ref<rt::RenderTexture>& target,
                         const Ref<rt::Material>& painterMaterial, float scale) const {
  const Vector2 texel{1 / float(RequireTexture()->GetWidth()), 1 / float(_drawTexture->GetHeight())};
  if (!target) throw rt::ArgumentNullException("target");  // none would stand for the screen
  const Ref<rt::Texture> brush = painterMaterial->GetMainTexture();
  const Vector2 size = Vector2{float(brush->GetWidth()), float(brush->GetHeight())} * scale;
  std::vector<rt::Immediate::Corner> corners;
  for (Vector2 point : uv) {
    for (Vector2 corner : {Vector2{0, 0}, {0, 1}, {1, 1}, {1, 0}})
      corners.push_back({(point + (corner - Vector2{0.5f, 0.5f}) * size) * texel, corner});
  }
  const rt::Immediate::ActiveTarget scope(target);
  rt::Immediate::DrawQuads(corners, painterMaterial);
}

Ref<rt::RenderTexture> WordMesh::CreateRenderTexture(int width, int height) {
  auto texture = rt::New<rt::RenderTexture>(width, height);
  CleanTexture(texture);
  return texture;
}

void WordMesh::CleanTexture(const Ref<rt::RenderTexture>& texture, Color color) {
  if (!texture) throw rt::ArgumentNullException("texture");
  ::Corvane::Rendering::ExecuteAtOnce([&](rt::CommandBuffer& command) {
    command.SetRenderTarget(texture);
    command.ClearRenderTarget(true, true, color);
  });
}

void WordMeshMuti::Init(const Ref<rt::Material>& material) {
  SubStrokesWriteEnd.assign(SubStrokes.size(), false);
  InitMaterial(material);
}

void WordMeshMuti::InitMaterial(const Ref<rt::Material>& material) {
  for (const Ref<WordMesh>& stroke : SubStrokes) stroke->InitMaterial(material);
}

void WriteWord::InitBase() {
  GetTransform()->SetLocalPosition({});
  GetTransform()->SetLocalRotation(rt::Quaternion::Identity());
  GetTransform()->SetLocalScale(Vector3::One());
  std::vector<Ref<WordMesh>> firsts;
  for (const Ref<rt::MeshFilter>& filter : GetComponentsInChildren<rt::MeshFilter>()) {
    rt::SceneObject& object = *filter->GetSceneObject();
    const Ref<WordMesh> stroke = firsts.emplace_back(object.GetOrAddComponent<WordMesh>());
    stroke->WordMeshFilter = filter;
    stroke->WordMeshRender = object.GetComponent<rt::MeshRenderer>();
    object.GetOrAddComponent<rt::MeshCollider>()->mesh = filter->mesh;
  }
  WordMeshMutis = GetComponentsInChildren<WordMeshMuti>();
  for (const Ref<WordMeshMuti>& muti : WordMeshMutis) {
    for (size_t i = 1; i < muti->SubStrokes.size(); ++i) std::erase(firsts, muti->SubStrokes[i]);
  }
  Strokes.clear();
  for (const Ref<WordMesh>& stroke : firsts) {
    Strokes.push_back(stroke);
    for (const Ref<WordMeshMuti>& muti : WordMeshMutis) {
      const auto& parts = muti->SubStrokes;
      if (!parts.empty() && parts[0] == stroke) Strokes.insert(Strokes.end(), parts.begin() + 1, parts.end());
    }
  }
}

void WriteWord::Init(const Ref<rt::Material>& material, Color color) {
  for (const Ref<WordMesh>& stroke : Strokes) stroke->Init(color, material);
  InitMutis(material);
}

void WriteWord::InitMutis(const Ref<rt::Material>& material) {
  for (const Ref<WordMeshMuti>& muti : WordMeshMutis) muti->Init(material);
}

void WriteWord::Init(int stroke, const Ref<rt::Material>& material, Color color) {
  if (stroke < 0 || stroke >= std::ssize(Strokes))
    throw rt::IndexOutOfRangeException(fmt::format("The word '{}' has no stroke {}.", GetName(), stroke));
  Strokes[stroke]->Init(color, material);
  for (const Ref<WordMeshMuti>& muti : WordMeshMutis) {
    if (std::ranges::count(muti->SubStrokes, Strokes[stroke])) return muti->Init(material);
  }
}

Vector3 WriteUtility::CatmullRomPoint(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3, float t) {
  const Vector3 square = p0 * 2 - p1 * 5 + p2 * 4 - p3, cube = -p0 + p1 * 3 - p2 * 3 + p3;
  return p1 + ((p2 - p0) * t + square * (t * t) + cube * (t * t * t)) * 0.5f;
}

}  // namespace ChineseCharacters
