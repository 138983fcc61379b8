/*
 * Runs short Lua scripts against the engine's rt table and compares what they return, turned into
 * text, with an expected line. The fixture gives a test a fresh environment and a loop, and Run
 * executes one chunk and joins its results with spaces. Globals set in one Run stay for the next,
 * so the scripts within a test build on one another and must keep their order. Where time matters,
 * a script starts the work, the test moves the loop on, and a later script reads the outcome.
 */
#include "engine/animation/AnimationClip.h"
#include "engine/core/EngineObject.h"
#include "engine/core/text/Text.h"
#include "engine/graphics/Texture2D.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/TestLoop.h"

namespace {

class LuaLibrary : public testing::Test {
 protected:
  // Scenes belong to the static SceneManager, not to the fixture, so they are reset here lest they
  // reach the next test. Some tests have disposed the environment by now, so Dispose has to accept
  // a second call.
  ~LuaLibrary() override {
    lua->Dispose();
    rt::SceneManager::Reset();
  }
  std::string Run(std::string_view text) {
    std::vector<std::string> texts;
    for (const rt::Box& result : lua->DoString(text)) texts.push_back(result.ToString());
    return rt::Join(" ", texts);
  }
  rt::TestLoop loop;
  rt::Ref<rt::LuaEnvironment> lua = rt::New<rt::LuaEnvironment>();
};

TEST_F(LuaLibrary, ScriptsBuildAndMoveAScene) {
  // The script puts its own global over Lua's table library, which later scripts of this test
  // therefore can't use. The card's local position is (2, 4, 0) under a parent that was never
  // moved, hence the world y of 4.
  EXPECT_EQ(Run(R"(
    table = rt.SceneObject('table')
    card = rt.SceneObject('card')
    card.transform:SetParent(table.transform)
    card.transform.localPosition = rt.Vector3(1, 2, 0) * 2
    sprite = card:AddComponent(rt.SpriteRenderer)
    sprite.color = rt.Color(1, 0, 0, 1)
    return table.transform.childCount, table.transform:GetChild(0).name, card.transform.position.y,
      card:GetComponent(rt.SpriteRenderer) == sprite, rt.SceneObject.Find('table/card') == card,
      rt.SceneObject.Find('/table/card') == card)"),
            "1 card 4 True True True");
  EXPECT_EQ(Run("sprite.sortingOrder = 3 return sprite.sortingOrder, sprite.color.r, #rt.SceneManager.GetScenes()"),
            "3 1 1");
  // Nothing sets isShown, so it reads as nil, and nil for this boolean counts as false. The card
  // is switched on again for the checks that follow.
  EXPECT_EQ(Run("card:SetActive(card.isShown) local seen = card.activeSelf card:SetActive(true) return seen"), "False");

  // 16777217 is 2^24 + 1, the first whole number a float can't hold, so the tween must end on a
  // more precise value. The slots of value hold different types, which makes To pick its way of
  // blending by type.
  Run(R"(
    rt.Tweens.Move(card.transform, rt.Vector3(10, 0, 0), 0.5):SetEase(rt.Ease.Linear)
      :OnComplete(function() arrived = true end)
    rt.Tweens.To(function() return shown or 0 end, function(v) shown = v end, 16777217, 0.5)
    value = {rt.Rect(0, 0, 1, 1), rt.Quaternion.Euler(0, 0, 0), rt.Vector3(), ''}
    local function get(i) return function() return value[i] end end
    local function set(i) return function(v) value[i] = v end end
    rt.Tweens.To(get(1), set(1), rt.Rect(0, 0, 4, 6), 0.5)
    rt.Tweens.To(get(2), set(2), rt.Quaternion.Euler(0, 0, 90), 0.5)
    rt.Tweens.Path(get(3), set(3), {rt.Vector3(1, 0, 0), rt.Vector3(1, 5, 0)}, 0.5, rt.PathType.CatmullRom)
    rt.Tweens.Text(get(4), set(4), 'hello', 0.5)
    wheel = rt.SceneObject('wheel').transform
    rt.Tweens.Rotate(wheel, rt.Vector3(0, 0, 360), 1.4, rt.RotateMode.Full, rt.Space.World):SetEase(rt.Ease.Linear))");
  // 0.7 seconds outlast the tweens of 0.5 but are half of the wheel's 1.4: 360 * 0.7 / 1.4 = 180
  // degrees, with 20 allowed for uneven steps.
  loop.Pass(0.7);
  EXPECT_EQ(Run("return card.transform.position.x, arrived, shown, value[1].height, value[3].y, value[4], "
                "math.floor((value[2] * rt.Vector3(1, 0, 0)).y + 0.5), math.abs(wheel.eulerAngles.z - 180) < 20"),
            "10 True 16777217 6 5 hello 1 True");
  // Move runs before the rest of the chain fails, so a tween may be left on the wheel beside its
  // rotation; the KillAll below clears both.
  EXPECT_EQ(Run("return (pcall(function() rt.Tweens.Move(wheel, rt.Vector3(), 1):SetLoops(2, rt.LoopType.Yoyo) end))"),
            "False");
  EXPECT_EQ(Run("rt.Tweens.KillAll() return rt.Tweens.IsTweening(wheel)"), "False");
  // Division gives a float in Lua, so the id is set as 7.0 and killed as the integer 7; the two
  // must match.
  EXPECT_EQ(Run("local spin = rt.Tweens.Move(wheel, rt.Vector3(), 1):SetId(14 / 2) rt.Tweens.KillId(7) "
                "return spin:IsActive()"),
            "False");

  Run("rt.EngineObject.Destroy(card)");
  loop.Step();
  // A destroyed object still answers IsDestroyed, while reading its transform raises an error. The
  // first ten characters leave out the error's text.
  EXPECT_EQ(Run("return card:IsDestroyed(), pcall(function() return card.transform end)").substr(0, 10), "True False");
  EXPECT_EQ(Run("return table.transform.childCount"), "0");
}

TEST_F(LuaLibrary, NoArgumentIsDroppedWithoutAWord) {
  Run(R"(
    house = rt.SceneObject('house').transform
    cat = rt.SceneObject('cat')
    door = cat.transform
    door.parent = house
    function angle() return math.floor(door.localEulerAngles.z + 0.5) end)");
  EXPECT_EQ(Run("door:Rotate(rt.Vector3(0, 0, 1), 30) return angle(), door.parent.name"), "30 house");
  // Read as an angle, 0.0 turns nothing and the 30 degrees stay.
  EXPECT_EQ(Run("door:Rotate(rt.Vector3(0, 0, 1), 0.0) return angle()"), "30") << "0.0 is no rt.Space.World";
  EXPECT_EQ(Run("door.localPosition = rt.Vector2(1, 2) return door.localPosition == rt.Vector3(1, 2, 0)"), "True");
  // A Vector2 joins in with z = 0 on either side of the operator: 0 + -10 = -10, and 0 - -10 = 10.
  EXPECT_EQ(
      Run("local camera = rt.Vector3(1, 2, -10) return (rt.Vector2(1, 1) + camera).z, (camera + rt.Vector2(1, 1)).z, "
          "(rt.Vector2(1, 1) - camera).z"),
      "-10 -10 10");
  // With the argument left out, b keeps its world position and x stays 0. Were nil taken as false,
  // b would keep its local position instead and land at 5.
  EXPECT_EQ(
      Run("local a, b = rt.SceneObject('a').transform, rt.SceneObject('b').transform a.position = rt.Vector3(5, 0, 0) "
          "local stays b:SetParent(a, stays) return b.position.x"),
      "0")
      << "nil leaves the argument out";
  Run("local place = rt.Vector3() rt.Tweens.To(function() return place end, function(v) place, depth = v, v.z end, "
      "rt.Vector3(0, 0, 4), 0.1, nil)");
  loop.Pass(0.2);
  EXPECT_EQ(Run("return depth"), "4") << "a place in space is no point of the plane";
  EXPECT_EQ(Run("local sign = rt.SceneObject():AddComponent(rt.Text) sign.outlineColor = rt.Color32(255, 0, 0) "
                "return sign.outlineColor.r"),
            "1");
  EXPECT_EQ(Run("cat:SetActive(false) return #house:GetComponentsInChildren(rt.Transform), "
                "#house:GetComponentsInChildren(rt.Transform, true)"),
            "1 2");
  // The 2D points become 3D ones with z = 0. Lists count from 0, so positions[1] is the second
  // point.
  EXPECT_EQ(Run("local line, edge = cat:AddComponent(rt.LineRenderer), cat:AddComponent(rt.EdgeCollider2D) "
                "edge.points = {rt.Vector2(1, 2), rt.Vector2(3, 4)} line.positions = edge.points "
                "return #line.positions, line.positions[1] == rt.Vector3(3, 4, 0)"),
            "2 True");
  EXPECT_EQ(Run("return rt.Color(1, 0, 0).a, rt.Color(1, 0, 0, 0.5).a, rt.Color().a, rt.Color32(9, 9, 9).a"),
            "1 0.5 0 255");
  EXPECT_EQ(Run("return pcall(house.SetParent, house, nil, true, 'at once')").substr(0, 5), "False");

  lua->GetGlobals()->Set("tiles", rt::New<rt::Texture2D>(64, 64));
  // 32 pixels at 32 per unit make a size of 1, and a pivot in the corner puts the centre at 0.5.
  EXPECT_EQ(Run("local tile = rt.Sprite.Create(tiles, rt.Rect(32, 0, 32, 32), rt.Vector2(0, 0), 32) "
                "return tile.rect.x, tile.bounds.center.x, tile.bounds.size.x"),
            "32 0.5 1");

  // The door stands at x = 1 from the earlier assignment, so a relative move by 1 ends at 2.
  Run("rt.Tweens.LocalMove(door, rt.Vector3(1, 0, 0), 0.1):SetRelative():OnComplete(function() over = true end)");
  loop.Pass(0.2);
  EXPECT_EQ(Run("return over, door.localPosition.x"), "True 2");
  // The tween's own functions refer to it, which makes a circle, and the setter kills it in the
  // middle of its own update. Both must still leave nothing held when Dispose reports below.
  Run("local tween tween = rt.Tweens.To(function() return 0, tween end, function() tween:Kill() end, 1, 0.1)");
  loop.Pass(0.2);
  EXPECT_TRUE(lua->Dispose().empty()) << "the tweens are over, and hold no function";
}

TEST_F(LuaLibrary, ScriptsPlayFiguresOfBones) {
  const auto wave = rt::New<rt::AnimationClip>();
  wave->SetName("wave");
  wave->length = 0.5f;
  lua->GetGlobals()->Set("wave", wave);
  Run(R"(
    figure = rt.SceneObject('figure'):AddComponent(rt.SkeletonAnimation)
    figure.animations = {wave}
    passes = 0
    figure.completed:Add(function(entry) passes = passes + 1 heard = entry.animation.name end)
    figure:SetAnimation(0, 'wave', true))");
  // A looping clip of 0.5 seconds completes at 0.5 and 1.0; the third pass would end at 1.5, after
  // the 1.2 played.
  loop.Pass(1.2);
  EXPECT_EQ(Run("return passes, heard, figure:GetCurrent(0).loop"), "2 wave True");
}

TEST_F(LuaLibrary, ScriptsHearOfAButton) {
  EXPECT_EQ(Run(R"(
    local button = rt.SceneObject('button'):AddComponent(rt.Button)
    local clicks = 0
    local function click() clicks = clicks + 1 end
    button.onClick:AddListener(click)
    button.onClick:Invoke()
    button.onClick:RemoveListener(click)
    button.onClick:Invoke()
    return clicks)"),
            "1");
}

TEST_F(LuaLibrary, ListenersOfTheProgramsEventsGoWithTheirScripts) {
  Run("rt.SceneManager.SceneLoaded:Add(function(scene) heard = scene.name end)");
  Run("rt.SceneManager.SceneUnloaded:Add(function(scene) left = scene.name end)");
  rt::SceneManager::CreateScene("yard");
  rt::SceneManager::LoadScene("__Empty__");
  EXPECT_EQ(Run("return heard, left"), "__Empty__ yard");
  // This shows that the listener was there, so the emptiness after Dispose is the work of Dispose.
  EXPECT_FALSE(rt::SceneManager::SceneLoaded.IsEmpty());
  lua->Dispose();
  EXPECT_TRUE(rt::SceneManager::SceneLoaded.IsEmpty());
}

TEST_F(LuaLibrary, ValuesCalculate) {
  EXPECT_EQ(Run("return rt.Vector3(3, 4, 0):Magnitude(), tostring(-rt.Vector2(1, 2) + rt.Vector2(1, 1) / 2), "
                "rt.Vector2.Distance(rt.Vector2(), rt.Vector2(0, 3)), 2 * rt.Vector2(1, 1) == rt.Vector2(2, 2)"),
            "5 Vector2(-0.5, -1.5) 3 True");
  // Rotation leaves rounding errors in the components, so just the type's name is compared. The
  // colour that can't be parsed comes back empty, hence the trailing space.
  EXPECT_EQ(
      Run("return tostring(rt.Quaternion.Euler(0, 0, 90) * rt.Vector3(1, 0, 0)):sub(1, 7), rt.Color.Parse('red').r, "
          "rt.Color.Parse('?')"),
      "Vector3 1 ");
  // Whole numbers leave out the upper bound, so Range(1, 2) can give nothing but 1; floats choose
  // the other form.
  EXPECT_EQ(Run("local n = rt.Random.Range(1, 2) local x = rt.Random.Range(0.0, 0.5) return n, x <= 0.5"), "1 True");
}

}  // namespace
