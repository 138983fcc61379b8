/*
 * Lays out a string and hands its letters to AddText as quads. The setters only mark the text
 * changed; the layout is made when a size is asked for or Build runs, and is kept until the text
 * or its format differs. Measuring and drawing share those kept layouts, so both break lines
 * alike. Build also settles whether letters come from fields or pictures, and GetDrawnMaterial
 * follows that choice when no material is set.
 */
#include "engine/ui/Text.h"

#include "engine/fonts/TextSettings.h"
#include "engine/scene/content/AuthoredProperty.h"

namespace rt {
namespace {

const PropertyId kField("DISTANCE_FIELD"), kFace("_Color"), kOutline("_OutlineColor"), kOutlineWidth("_OutlineWidth");
// Larger letters are drawn from fields, which take less room than their pictures would.
constexpr float kLargestPicture = 128;

Ref<Material> MakeMaterial(bool isField) {
  auto material = New<Material>(Shader::Find("Text/Default"));
  if (isField) material->keywords.Enable(kField);
  return material;
}

}  // namespace

void Text::MarkTextChanged() {
  MarkChanged();
  Layout::MarkForRebuild(*this);
}

// Clones only while the present material is not the recorded one. Setting another material from
// outside makes HasOwnMaterial false, so the next call clones that one in its turn.
Ref<Material> Text::GetFontMaterial() {
  if (!HasOwnMaterial()) {
    SetMaterial(GetMaterial() ? GetMaterial()->Clone() : MakeMaterial(true));
    _ownMaterial = GetMaterial();
  }
  return GetMaterial();
}
// A copied text arrives with the same material and the same record of it, so it would change the
// original's colours. Dropping the record first forces GetFontMaterial to clone.
void Text::AfterLoad() {
  if (!HasOwnMaterial()) return;
  _ownMaterial = nullptr;  // it belongs to the original
  GetFontMaterial();
}
Ref<Material> Text::GetDrawnMaterial() const {
  // Shared by all texts without a material, so nothing may write to these two; the setters go
  // through GetFontMaterial instead.
  static const Ref<Material> picture = MakeMaterial(false), field = MakeMaterial(true);
  if (GetMaterial()) return GetMaterial();
  return _isField ? field : picture;
}
Color32 Text::GetFaceColor() const { return GetDrawnMaterial()->GetColor(kFace).To32(); }
void Text::SetFaceColor(Color32 color) { GetFontMaterial()->SetColor(kFace, Color::From32(color)); }
Color32 Text::GetOutlineColor() const { return GetDrawnMaterial()->GetColor(kOutline).To32(); }
void Text::SetOutlineColor(Color32 color) { GetFontMaterial()->SetColor(kOutline, Color::From32(color)); }
float Text::GetOutlineWidth() const { return GetDrawnMaterial()->GetFloat(kOutlineWidth); }
void Text::SetOutlineWidth(float width) { GetFontMaterial()->SetFloat(kOutlineWidth, std::clamp(width, 0.0f, 0.5f)); }

const Ref<Font>& Text::GetDrawnFont() const { return _font ? _font : TextSettings::Get().GetDefaultFont(); }

void Text::LookForChanges() {
  if (_text.empty()) return;
  int face = GetDrawnFont()->GetFace().GetId();
  int before = std::exchange(_drawnFace, face);
  // A face of 0 means that none was noted yet, which is no change. Another default font alters the
  // sizes and needs a new layout; the alignment below moves lines only, so a redraw is enough.
  if (before != 0 && before != face) MarkTextChanged();
  bool isRightAligned = TextSettings::Get().isRightAlignedForArabic;
  if (std::exchange(_wasRightAligned, isRightAligned) != isRightAligned) MarkChanged();
}

const TextLayout& Text::LayOut(float width) {
  TextFormat format{GetDrawnFont(), {_fontSize, _fontStyle, {}}, _richText, _lineSpacing, width};
  // With a slot for each kind, asking for the preferred width does not throw away the wrapped
  // layout. The reference returned holds until the same slot is filled again.
  LaidOut& last = std::isinf(width) ? _endless : _wrapped;
  if (last.format != format || last.text != _text) last = {format, _text, TextLayout(_text, format)};
  return last.layout;
}

const TextLayout& Text::LayOutWithin(float width) {
  // A rectangle that was made to fit may have lost a little to rounding.
  constexpr float kTolerance = 0.01f;
  // With a preferred width of 100, a rectangle of 99.995 still counts as wide enough; without the
  // tolerance its last word could fall to a new line.
  bool hasRoom = !_wrapsLines || width + kTolerance >= GetPreferredWidth();
  return LayOut(hasRoom ? std::numeric_limits<float>::infinity() : width);
}

float Text::GetPreferredWidth() { return LayOut(std::numeric_limits<float>::infinity()).GetWidth(); }
float Text::GetPreferredHeight() {
  RectTransform* rect = GetRectTransform();
  return LayOutWithin(rect ? rect->GetSize().x : 0).GetHeight();
}
// The height is taken at the rectangle's present width, so the width has to be settled before the
// vertical axis is asked.
LayoutSize Text::GetLayoutSize(Axis axis) {
  return {0, axis == Axis::Horizontal ? GetPreferredWidth() : GetPreferredHeight()};
}

void Text::Build(UIGeometry& geometry, const Rect& rect, float pixelsPerUnit) {
  if (_fontSize <= 0 || _text.empty()) return;
  // Size 14 at 2 pixels per unit gives 28, a picture; size 100 at 1.5 gives 150, a field. An
  // unknown scale also takes the field.
  _isField = pixelsPerUnit <= 0 || _fontSize * pixelsPerUnit > kLargestPicture;
  // A set material overrules the size, as its keyword and the kind of glyphs must agree.
  if (GetMaterial()) _isField = GetMaterial()->keywords.Contains(kField);
  TextPlacement placement{rect, _alignment, GetColor()};
  if (pixelsPerUnit > 0) placement.pixelsPerUnit = pixelsPerUnit;
  placement.asField = _isField;
  placement.isTruncated = _isTruncated;
  placement.visibleUnits = _maxVisibleCharacters;
  AddText(geometry, LayOutWithin(rect.width), placement);
}

RT_CLASS(Text, RT_BASES(Graphic, ILayoutElement, ISaveCallbacks), RT_AUTHORED(text, Text), RT_AUTHORED(font, Font),
         RT_AUTHORED(fontSize, FontSize), RT_AUTHORED(fontStyle, FontStyle), RT_AUTHORED(alignment, Alignment),
         RT_AUTHORED(lineSpacing, LineSpacing), RT_AUTHORED(richText, RichText), RT_AUTHORED(wrapsLines, WrapsLines),
         RT_STORED(isTruncated), RT_STORED(ownMaterial), RT_AUTHORED(maxVisibleCharacters, MaxVisibleCharacters),
         RT_PROPERTY(Face).As("faceColor"), RT_PROPERTY(Outline).As("outlineColor"),
         RT_PROPERTY(OutlineWidth).As("outlineWidth"), RT_GETTER(PreferredWidth).As("preferredWidth"),
         RT_GETTER(PreferredHeight).As("preferredHeight"));

}  // namespace rt
