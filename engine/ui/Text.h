#pragma once
#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"
#include "engine/ui/TextGeometry.h"

namespace rt {

// Shows a text in its rectangle, in any script. See ReadMarkup for the tags that it may contain.
class Text : public Graphic, public ILayoutElement, public ISaveCallbacks {
  RT_OBJECT(Text)
 public:
  const std::string& GetText() const { return _text; }
  void SetText(const std::string& text) { ChangeText(_text, text); }
  // Returns the font that was set, or none when the text uses the default font of the TextSettings.
  const Ref<Font>& GetFont() const { return _font; }
  void SetFont(const Ref<Font>& font) { ChangeText(_font, font); }
  float GetFontSize() const { return _fontSize; }
  void SetFontSize(float size) { ChangeText(_fontSize, std::max(size, 0.0f)); }
  FontStyle GetFontStyle() const { return _fontStyle; }
  void SetFontStyle(FontStyle style) { ChangeText(_fontStyle, style); }
  TextAnchor GetAlignment() const { return _alignment; }
  void SetAlignment(TextAnchor alignment) { Change(_alignment, alignment); }
  float GetLineSpacing() const { return _lineSpacing; }
  void SetLineSpacing(float spacing) { ChangeText(_lineSpacing, spacing); }
  // Whether tags count; whether lines are broken at the rectangle's edge; whether lines that have no
  // room in it are left out.
  bool GetRichText() const { return _richText; }
  void SetRichText(bool on) { ChangeText(_richText, on); }
  bool GetWrapsLines() const { return _wrapsLines; }
  void SetWrapsLines(bool on) { ChangeText(_wrapsLines, on); }
  void SetIsTruncated(bool on) { Change(_isTruncated, on); }
  // In 16-bit units of the text without its tags; lines stay where they are.
  int GetMaxVisibleCharacters() const { return _maxVisibleCharacters; }
  void SetMaxVisibleCharacters(int count) { Change(_maxVisibleCharacters, count); }

  // These read and change the text's own material, which is made when a value is set or the material is asked for: a
  // copy of the one that was set, so that changes stay with this text; a copy of the text has its own again. The
  // outline's width is a share of a letter's reach, up to 0.5; the material's "_GlowColor" shines around the outline.
  Ref<Material> GetFontMaterial();
  Color32 GetFaceColor() const;
  void SetFaceColor(Color32 color);
  Color32 GetOutlineColor() const;
  void SetOutlineColor(Color32 color);
  float GetOutlineWidth() const;
  void SetOutlineWidth(float width);

  // What the whole text takes: on lines as long as they are, and as high as it is at the present width.
  float GetPreferredWidth();
  float GetPreferredHeight();
  LayoutSize GetLayoutSize(Axis axis) override;

  Ref<Material> GetDrawnMaterial() const override;

  void BeforeSave() override {}
  void AfterLoad() override;

 protected:
  void Build(UIGeometry& geometry, const Rect& rect, float pixelsPerUnit) override;
  void LookForChanges() override;

 private:
  // Content gives colours from 0 to 1.
  Color GetFace() const { return Color::From32(GetFaceColor()); }
  void SetFace(Color color) { SetFaceColor(color.To32()); }
  Color GetOutline() const { return Color::From32(GetOutlineColor()); }
  void SetOutline(Color color) { SetOutlineColor(color.To32()); }
  // Changes a setting that the text's size depends on.
  template <class T>
  void ChangeText(T& setting, const T& value) {
    if (setting == value) return;
    setting = value;
    MarkTextChanged();
  }
  void MarkTextChanged();
  bool HasOwnMaterial() const { return GetMaterial() && _ownMaterial == WeakRef(GetMaterial()); }
  const Ref<Font>& GetDrawnFont() const;
  const TextLayout& LayOut(float width);
  const TextLayout& LayOutWithin(float width);

  std::string _text;
  Ref<Font> _font;
  float _fontSize = 14;
  FontStyle _fontStyle = FontStyle::Normal;
  TextAnchor _alignment = TextAnchor::UpperLeft;
  float _lineSpacing = 1;
  bool _richText = true, _wrapsLines = true, _isTruncated = false;
  int _maxVisibleCharacters = INT32_MAX;

  // The last two: one for the rectangle, and one without an end for the preferred width.
  struct LaidOut {
    TextFormat format;
    std::string text;
    TextLayout layout;
  };
  LaidOut _wrapped, _endless;
  WeakRef<Material> _ownMaterial;
  bool _isField = false;
  // What the TextSettings made of it when it was last drawn.
  int _drawnFace = 0;
  bool _wasRightAligned = false;
};

}  // namespace rt
