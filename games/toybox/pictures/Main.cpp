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
// A round window with a wall and a floor in it.
Canvas Window(Color wallBottom, Color wallTop, Color floorBottom, Color floorTop) {
  Canvas canvas(256, 256);
  Shape inside = Circle({128, 128}, 112);
  canvas.Fill(Circle({128, 128}, 124), Tint(0.95f, 0.72f, 0.42f), Tint(1, 0.86f, 0.58f));
  canvas.Fill(inside, wallBottom, wallTop);
  canvas.Fill(Both(inside, RoundBox({128, 30}, {300, 100}, 2)), floorBottom, floorTop);
  return canvas;
}
Canvas KitchenWindow() {
  return Window(Tint(0.55f, 0.85f, 0.8f), Tint(0.8f, 0.96f, 0.92f), Tint(0.85f, 0.6f, 0.4f), Tint(1, 0.85f, 0.62f));
}
// An evening with a star that has come down.
Canvas StoryWindow() {
  Canvas canvas =
      Window(Tint(1, 0.6f, 0.45f), Tint(0.35f, 0.25f, 0.6f), Tint(0.2f, 0.3f, 0.4f), Tint(0.4f, 0.6f, 0.6f));
  for (rt::Vector2 star : {rt::Vector2{66, 186}, {104, 214}, {146, 196}, {196, 180}})
    canvas.Fill(Star(star, 7), Tint(1, 0.95f, 0.75f));
  canvas.Fill(Circle({172, 96}, 40), Tint(1, 0.9f, 0.5f, 0.5f), 50);
  canvas.Fill(Star({172, 96}, 33), kWhite);
  canvas.Fill(Star({172, 96}, 28), Tint(1, 0.72f, 0.2f), Tint(1, 0.9f, 0.45f));
  return canvas;
}
// A picture that waits for its colours.
Canvas WorkshopWindow() {
  Canvas canvas =
      Window(Tint(0.98f, 0.75f, 0.6f), Tint(1, 0.9f, 0.75f), Tint(0.6f, 0.4f, 0.35f), Tint(0.85f, 0.6f, 0.45f));
  canvas.Fill(RoundBox({128, 126}, {132, 142}, 12), Tint(0.45f, 0.25f, 0.25f, 0.4f), 10);
  canvas.Fill(RoundBox({128, 130}, {126, 136}, 12), kWhite);
  const Color paints[] = {Tint(1, 0.4f, 0.42f), Tint(1, 0.8f, 0.25f), Tint(0.35f, 0.75f, 0.95f)};
  for (int i = 0; i < 3; ++i) {
    canvas.Fill(Circle({86 + 42.0f * float(i), 42}, 17), kWhite);
    canvas.Fill(Circle({86 + 42.0f * float(i), 42}, 13), paints[i]);
  }
  return canvas;
}
// One card that lies face down, and one that is open.
Canvas PairsWindow() {
  Canvas canvas = Window(Tint(0.6f, 0.88f, 1), Tint(0.5f, 0.78f, 1), Tint(0.4f, 0.72f, 0.4f), Tint(0.62f, 0.88f, 0.5f));
  for (float x : {84.0f, 172.0f}) canvas.Fill(RoundBox({x, 118}, {82, 110}, 16), Tint(0.15f, 0.35f, 0.3f, 0.5f), 10);
  canvas.Fill(RoundBox({84, 124}, {78, 106}, 16), Tint(0.42f, 0.35f, 0.85f), Tint(0.56f, 0.48f, 0.94f));
  canvas.Fill(Star({84, 124}, 26), Tint(1, 0.85f, 0.35f));
  canvas.Fill(RoundBox({172, 124}, {78, 106}, 16), kWhite);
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

// ---- What introduces 2D games, and rewards for them

Canvas FrogPicture() {
  Canvas canvas(300, 300);
  const Color skin = Tint(0.36f, 0.74f, 0.36f), light = Tint(0.62f, 0.9f, 0.48f), dark = Tint(0.16f, 0.3f, 0.16f);
  for (float side : {-1.0f, 1.0f}) {
    canvas.Fill(RoundBox({150 + side * 78, 34}, {110, 46}, 23), skin);
    canvas.Fill(Circle({150 + side * 58, 232}, 44), skin, light);
  }
  canvas.Fill(RoundBox({150, 90}, {180, 150}, 74), skin, light);
  canvas.Fill(RoundBox({150, 76}, {110, 100}, 50), Tint(0.93f, 0.97f, 0.75f));
  canvas.Fill(RoundBox({150, 180}, {230, 140}, 70), skin, light);
  for (float side : {-1.0f, 1.0f}) {
    canvas.Fill(Circle({150 + side * 58, 236}, 31), kWhite);
    canvas.Fill(Circle({154 + side * 54, 236}, 19), dark);
    canvas.Fill(Circle({160 + side * 54, 244}, 7), kWhite);
    canvas.Fill(Circle({150 + side * 86, 168}, 16), Tint(1, 0.6f, 0.6f, 0.7f), 8);
  }
  canvas.Fill(Both(Without(Circle({150, 196}, 58), Circle({150, 210}, 62)), RoundBox({150, 150}, {160, 60}, 2)), dark);
  return canvas;
}
Canvas CoinPicture() {
  Canvas canvas(96, 96);
  canvas.Fill(Circle({48, 46}, 45), Tint(0.85f, 0.55f, 0.1f));
  canvas.Fill(Circle({48, 50}, 44), Tint(1, 0.78f, 0.2f), Tint(1, 0.9f, 0.45f));
  canvas.Fill(Without(Circle({48, 50}, 36), Circle({48, 50}, 32)), Tint(0.9f, 0.62f, 0.12f));
  canvas.Fill(Star({48, 49}, 24), Tint(0.9f, 0.62f, 0.12f));
  return canvas;
}
Canvas LightPicture() {
  Canvas canvas(256, 256);
  auto rays = [](rt::Vector2 p) {
    const rt::Vector2 out = p - rt::Vector2{128, 128};
    return out.Magnitude() * 0.5f * (1 - 2.2f * std::cos(12 * std::atan2(out.y, out.x)));
  };
  canvas.Fill(Both(Circle({128, 128}, 90), rays), Tint(1, 0.97f, 0.75f, 0.55f), 60);
  canvas.Fill(Circle({128, 128}, 70), Tint(1, 0.97f, 0.75f, 0.6f), 80);
  return canvas;
}
Canvas RingPicture() {
  Canvas canvas(256, 256);
  canvas.Fill(Without(Circle({128, 128}, 116), Circle({128, 128}, 104)), Tint(1, 0.95f, 0.7f, 0.8f), 14);
  return canvas;
}
// A handful of paper stars that fly up.
Canvas RibbonPicture() {
  Canvas canvas(256, 256);
  const Color colors[] = {Tint(1, 0.45f, 0.5f), Tint(1, 0.85f, 0.35f), Tint(0.45f, 0.85f, 1), Tint(0.75f, 0.6f, 1)};
  for (int i = 0; i < 16; ++i) {
    const float way = 40 + 13.0f * float(i), angle = 0.3f + 0.27f * float(i * 5 % 7);
    canvas.Fill(Star({128 + (way - 40) * 0.5f * std::cos(angle * 2), 20 + way * std::sin(angle * 0.5f + 0.75f)},
                     14 - float(i % 3) * 3),
                colors[i % 4]);
  }
  return canvas;
}
Canvas LinePicture() {
  Canvas canvas(512, 64);
  canvas.Fill(RoundBox({256, 32}, {506, 56}, 28), kWhite);
  return canvas;
}
Canvas CounterPicture() {
  Canvas canvas(200, 120);
  canvas.Fill(RoundBox({100, 60}, {196, 116}, 56), Tint(0.5f, 0.3f, 0.12f, 0.85f));
  canvas.Fill(RoundBox({100, 62}, {184, 104}, 50), Tint(0.98f, 0.9f, 0.72f));
  return canvas;
}
Canvas PlusPicture() {
  Canvas canvas(56, 88);
  for (rt::Vector2 size : {rt::Vector2{48, 12}, {12, 48}})
    canvas.Fill(RoundBox({28, 44}, size, 6), Tint(0.5f, 0.3f, 0.12f));
  return canvas;
}
// Round strokes: three that lie, then the four that stand, from the top.
Canvas DigitPicture(int strokes) {
  Canvas canvas(56, 88);
  const Color color = Tint(0.5f, 0.3f, 0.12f);
  for (int i = 0; i < 3; ++i)
    if (strokes >> i & 1) canvas.Fill(RoundBox({28, 76 - 32.0f * float(i)}, {44, 12}, 6), color);
  for (int i = 0; i < 4; ++i)
    if (strokes >> (3 + i) & 1)
      canvas.Fill(RoundBox({i % 2 ? 44.0f : 12.0f, i < 2 ? 60.0f : 28.0f}, {12, 44}, 6), color);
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
    write("toybox/content/toybox/home.png", HomePicture());
    write("pairs/content/pictures/home.png", HomePicture());
    write("pairs/content/pictures/disc.png", Pill());
    write("hall/content/pictures/pond.png", PondPicture());
    Canvas kitchen = KitchenWindow();
    DrawFigure(kitchen, games + "/kitchen/content/figures/orange.asset", {128, 112}, 150, Style::Painted);
    for (float x : {106.0f, 150.0f}) {
      kitchen.Fill(RoundBox({x, 128}, {20, 25}, 10), Tint(0.2f, 0.12f, 0.16f));
      kitchen.Fill(Circle({x + 3, 134}, 4), kWhite);
    }
    write("hall/content/pictures/kitchen.png", kitchen);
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
    write("hall/content/pictures/story.png", drawFriend(StoryWindow(), "bunny", 1.06f, {96, 44}, 62, Style::Painted));
    write("hall/content/pictures/workshop.png",
          drawFriend(WorkshopWindow(), "chick", 0.8f, {128, 74}, 82, Style::ColouredIn));
    write("hall/content/pictures/pairs.png", drawFriend(PairsWindow(), "chick", 0.8f, {172, 92}, 46, Style::Painted));
    Canvas sheet(256, 256);
    sheet.Fill(Circle({128, 128}, 200), kWhite);
    write("workshop/content/pictures/plain.png", drawFriend(sheet, "chick", 0.8f, {128, 20}, 160, Style::Blank));
    sheet.Fill(Circle({128, 128}, 200), Tint(0.55f, 0.85f, 0.5f), Tint(0.5f, 0.75f, 1));
    write("workshop/content/pictures/coloured.png",
          drawFriend(sheet, "chick", 0.8f, {128, 20}, 160, Style::ColouredIn));

    const std::string science = "../packages/games-2d/screens/resources/Science/";
    for (const auto& [name, canvas] : {std::pair<std::string, Canvas>("frog", FrogPicture()),
                                       {"coin", CoinPicture()},
                                       {"light", LightPicture()},
                                       {"ring", RingPicture()},
                                       {"ribbon", RibbonPicture()},
                                       {"line", LinePicture()},
                                       {"counter", CounterPicture()},
                                       {"plus", PlusPicture()}})
      write((science + name + ".png").c_str(), canvas);
    int digit = 0;
    for (int strokes :
         {0b1111101, 0b1010000, 0b0110111, 0b1010111, 0b1011010, 0b1001111, 0b1101111, 0b1010001, 0b1111111, 0b1011111})
      write((science + std::to_string(digit++) + ".png").c_str(), DigitPicture(strokes));
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
