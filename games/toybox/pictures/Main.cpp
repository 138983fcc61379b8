// Draws the pictures that the sample games have in their content, which is kept with them.
#include <cstdio>

#include "engine/core/Exception.h"
#include "games/toybox/pictures/Canvas.h"
#include "games/toybox/pictures/Portrait.h"

using rt::Color;

namespace {

const Color kWhite = Color::White();
Color Tint(float r, float g, float b, float a = 1) { return {r, g, b, a}; }

// Around lamps, and black under everybody's feet.
Canvas Glow() {
  Canvas canvas(64, 64);
  canvas.Fill(Circle({32, 32}, 16), kWhite, 30);
  return canvas;
}
// A card with a shadow below it; its edges keep their size.
Canvas Panel() {
  Canvas canvas(96, 96);
  canvas.Fill(RoundBox({48, 45}, {80, 80}, 28), Tint(0.35f, 0.2f, 0.3f, 0.45f), 12);
  canvas.Fill(RoundBox({48, 50}, {82, 82}, 29), kWhite);
  return canvas;
}
// A round button, thick at its lower edge and lighter above; grey, to be tinted.
Canvas Pill() {
  Canvas canvas(96, 96);
  canvas.Fill(RoundBox({48, 48}, {92, 92}, 44), Tint(0.72f, 0.68f, 0.74f));
  canvas.Fill(RoundBox({48, 52}, {92, 84}, 42), Tint(0.9f, 0.9f, 0.9f), kWhite);
  canvas.Fill(RoundBox({48, 74}, {56, 20}, 10), Tint(1, 1, 1, 0.5f), 6);
  return canvas;
}
// What somebody says. Its tail lies in the lower left corner, which keeps its size.
Canvas Bubble() {
  Canvas canvas(128, 112);
  canvas.Fill(Both(Without(Circle({30, 30}, 30), Circle({4, 34}, 30)), RoundBox({40, 20}, {60, 40}, 1)), kWhite);
  canvas.Fill(RoundBox({64, 66}, {124, 88}, 38), kWhite);
  return canvas;
}
Canvas HeartPicture() {
  Canvas canvas(64, 64);
  canvas.Fill(Heart({32, 30}, 46), kWhite);
  canvas.Fill(Heart({32, 30}, 40), Tint(0.96f, 0.3f, 0.45f), Tint(1, 0.55f, 0.6f));
  canvas.Fill(Circle({22, 42}, 4), Tint(1, 1, 1, 0.75f), 3);
  return canvas;
}
Canvas StarPicture() {
  Canvas canvas(64, 64);
  canvas.Fill(Star({32, 31}, 30), kWhite);
  canvas.Fill(Star({32, 31}, 25), Tint(1, 0.72f, 0.2f), Tint(1, 0.9f, 0.45f));
  return canvas;
}
// The way home.
Canvas HomePicture() {
  Canvas canvas(96, 96);
  canvas.Fill(RoundBox({48, 30}, {46, 48}, 12), Tint(1, 0.9f, 0.76f), Tint(1, 0.97f, 0.9f));
  canvas.Fill(Both(Circle({48, 44}, 44), RoundBox({48, 70}, {96, 56}, 10)), Tint(0.93f, 0.27f, 0.25f),
              Tint(1, 0.5f, 0.36f));
  for (rt::Vector2 spot : {rt::Vector2{28, 56}, {50, 70}, {70, 54}}) canvas.Fill(Circle(spot, 7), kWhite);
  canvas.Fill(RoundBox({48, 18}, {20, 30}, 10), Tint(0.58f, 0.36f, 0.72f));
  return canvas;
}
// What lies behind the door: a pond by night, seen through a round window.
Canvas PondPicture() {
  Canvas canvas(256, 256);
  Shape frame = Circle({128, 128}, 124), inside = Circle({128, 128}, 112);
  canvas.Fill(frame, Tint(0.95f, 0.72f, 0.42f), Tint(1, 0.86f, 0.58f));
  canvas.Fill(inside, Tint(0.95f, 0.6f, 0.62f), Tint(0.22f, 0.2f, 0.5f));
  for (rt::Vector2 star : {rt::Vector2{60, 176}, {92, 210}, {116, 180}, {206, 154}, {150, 222}})
    canvas.Fill(Both(inside, Star(star, 6)), Tint(1, 0.95f, 0.75f));
  canvas.Fill(Both(inside, Circle({168, 176}, 44)), Tint(1, 0.9f, 0.6f, 0.35f), 40);
  canvas.Fill(Circle({168, 176}, 27), Tint(1, 0.93f, 0.7f));
  canvas.Fill(Both(inside, Circle({40, 70}, 74)), Tint(0.3f, 0.3f, 0.56f));
  canvas.Fill(Both(inside, Circle({214, 62}, 66)), Tint(0.25f, 0.26f, 0.5f));
  canvas.Fill(Both(inside, RoundBox({128, 30}, {300, 128}, 2)), Tint(0.12f, 0.36f, 0.5f), Tint(0.3f, 0.75f, 0.8f));
  canvas.Fill(Both(inside, RoundBox({168, 70}, {50, 7}, 3)), Tint(1, 0.95f, 0.75f, 0.8f), 3);
  canvas.Fill(Both(inside, RoundBox({172, 54}, {34, 6}, 3)), Tint(1, 0.95f, 0.75f, 0.6f), 3);
  canvas.Fill(RoundBox({96, 52}, {84, 22}, 11), Tint(0.25f, 0.6f, 0.35f));
  canvas.Fill(RoundBox({96, 56}, {84, 20}, 10), Tint(0.45f, 0.8f, 0.45f));
  canvas.Fill(RoundBox({96, 78}, {58, 42}, 21), Tint(0.4f, 0.78f, 0.35f), Tint(0.6f, 0.9f, 0.45f));
  for (float x : {80.0f, 112.0f}) {
    canvas.Fill(Circle({x, 98}, 13), Tint(0.5f, 0.84f, 0.4f));
    canvas.Fill(Circle({x, 99}, 9), kWhite);
    canvas.Fill(Circle({x + 1, 99}, 5.5f), Tint(0.2f, 0.13f, 0.2f));
    canvas.Fill(Circle({x + 3, 102}, 2), kWhite);
  }
  canvas.Fill(Both(Without(Circle({96, 82}, 13), Circle({96, 87}, 13)), RoundBox({96, 70}, {40, 20}, 2)),
              Tint(0.25f, 0.35f, 0.2f));
  canvas.Fill(Circle({74, 80}, 5), Tint(1, 0.6f, 0.6f, 0.7f), 3);
  canvas.Fill(Circle({118, 80}, 5), Tint(1, 0.6f, 0.6f, 0.7f), 3);
  return canvas;
}
Canvas Arrow(float direction) {
  Canvas canvas(64, 64);
  canvas.Fill(
      [=](rt::Vector2 p) {
        const float x = (p.x - 32) * direction;
        return std::max(-x - 16, (x - 24) * 0.5f + std::abs(p.y - 32) * 0.866f);
      },
      kWhite);
  return canvas;
}
Canvas PausePicture() {
  Canvas canvas(64, 64);
  for (float x : {21.0f, 43.0f}) canvas.Fill(RoundBox({x, 32}, {14, 44}, 6), kWhite);
  return canvas;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return std::fputs("usage: draw-pictures GAMES\n", stderr), 2;
  std::string games = arguments[1];
  try {
    auto write = [&](const char* name, const Canvas& canvas) { rt::WritePng(canvas.GetImage(), games + "/" + name); };
    write("toybox/content/toybox/glow.png", Glow());
    write("toybox/content/toybox/panel.png", Panel());
    write("toybox/content/toybox/pill.png", Pill());
    write("toybox/content/toybox/bubble.png", Bubble());
    write("toybox/content/toybox/heart.png", HeartPicture());
    write("toybox/content/toybox/star.png", StarPicture());
    write("hall/content/pictures/pond.png", PondPicture());
    write("pond/content/pictures/home.png", HomePicture());
    write("storybook/content/storybook/play.png", Arrow(1));
    write("storybook/content/storybook/back.png", Arrow(-1));
    write("storybook/content/storybook/pause.png", PausePicture());
    auto drawFriend = [&](Canvas canvas, const std::string& name, float eyeHeight, rt::Vector2 feet, float scale,
                          Style style) {
      DrawFigure(canvas, games + "/hall/content/figures/" + name + ".asset", feet, scale, style);
      DrawFigure(canvas, games + "/toybox/content/toybox/eyes.asset", feet + rt::Vector2{0, eyeHeight * scale}, scale,
                 Style::Painted);
      return canvas;
    };
    for (const auto& [name, eyeHeight] :
         {std::pair<std::string, float>("bunny", 1.06f), {"chick", 0.8f}, {"bear", 1.38f}})
      write(("story/content/pictures/" + name + ".png").c_str(),
            drawFriend({200, 200}, name, eyeHeight, {100, 4}, 85, Style::Painted));
    Canvas sheet(256, 256);
    sheet.Fill(Circle({128, 128}, 200), kWhite);
    write("workshop/content/pictures/plain.png", drawFriend(sheet, "chick", 0.8f, {128, 20}, 160, Style::Blank));
    sheet.Fill(Circle({128, 128}, 200), Tint(0.55f, 0.85f, 0.5f), Tint(0.5f, 0.75f, 1));
    write("workshop/content/pictures/coloured.png",
          drawFriend(sheet, "chick", 0.8f, {128, 20}, 160, Style::ColouredIn));
    write("workshop/content/pictures/home.png", HomePicture());
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
