#pragma once
#include "engine/graphics/Texture2D.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace test {

// A camera with a readable buffer, whose picture a test can paint itself before the effects run.
class EffectFixture : public PipelineFixture {
 protected:
  using Painter = std::function<rt::Color(int x, int y)>;
  using Sizes = std::vector<std::pair<int, int>>;

  EffectFixture() {
    marpin->SetReadableBuffer(true);
    At(PassEvent::AfterRenderingTransparents, [this](Context& context) {
      if (_painting) context.GetGraphics().Blit(_painting, context.GetColorTarget());
    });
  }

  static rt::Color Grey(float value) { return {value, value, value, 1}; }
  // The painting has the screen's present size.
  void Paint(const Painter& painter) {
    const int width = rt::Screen::Get().width, height = rt::Screen::Get().height;
    std::vector<rt::Color> colors;
    for (int i = 0; i < width * height; ++i) colors.push_back(painter(i % width, i / width));
    _painting = rt::New<rt::Texture2D>(width, height, rt::TextureFormat::RGBA32F);
    _painting->SetRawData({reinterpret_cast<const uint8_t*>(colors.data()), colors.size() * sizeof(rt::Color)});
  }
  // Paints 8 by 8 pixels in the middle of a picture of 64 by 64.
  void PaintSquare(rt::Color color, rt::Color around = Grey(0)) {
    Paint([=](int x, int y) { return x >= 28 && x < 36 && y >= 28 && y < 36 ? color : around; });
  }
  template <class T>
  rt::Ref<T> AddEffect() {
    return camera->GetSceneObject()->AddComponent<T>();
  }

  // The sum of red, its centre, and its deviation from that centre along both axes.
  struct Light {
    float sum = 0;
    rt::Vector2 centre, spread;
  };
  static Light Measure(const Picture& picture) {
    double sum = 0, x = 0, y = 0, xx = 0, yy = 0;
    for (int i = 0; i < std::ssize(picture.colors); ++i) {
      const double red = picture.colors[i].r, column = i % picture.width + 0.5, row = i / picture.width + 0.5;
      sum += red, x += red * column, y += red * row, xx += red * column * column, yy += red * row * row;
    }
    x /= sum, y /= sum;
    return {float(sum), {float(x), float(y)}, {float(std::sqrt(xx / sum - x * x)), float(std::sqrt(yy / sum - y * y))}};
  }

  // These tell what the last frame recorded: the values of a global vector, and the sizes of a temporary.
  static std::vector<rt::Vector4> VectorsOf(rt::PropertyId name) {
    std::vector<rt::Vector4> values;
    for (auto* set : Recorded<rt::command::SetGlobal>()) {
      if (set->id == name.value) values.push_back(std::get<rt::Vector4>(set->value));
    }
    return values;
  }
  static Sizes SizesOf(rt::PropertyId name) {
    Sizes sizes;
    for (auto* get : Recorded<rt::command::GetTemporary>()) {
      if (get->id == name.value) sizes.emplace_back(get->descriptor.width, get->descriptor.height);
    }
    return sizes;
  }
  // Returns what was logged since the last call.
  Names TakeLog() {
    Names lines = log.Lines();
    log.Clear();
    return lines;
  }

 private:
  rt::Ref<rt::Texture2D> _painting;
};

}  // namespace test
