// The tweens whose way is no straight line: paths, shakes and texts.
#include <array>
#include <cmath>

#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/math/Random.h"
#include "engine/tween/Tweens.h"

namespace rt {
namespace {

// Moves along a path at a speed that follows the length covered, not the curve parameter. Begin
// cuts the points into cubic curves and measures them step by step; Apply looks up the step for a
// length. A straight segment needs a single step, since the distance of its ends is already its
// length.
class PathTween : public Tween {
  RT_LOCAL_OBJECT(PathTween, Tween)
  PathTween(Delegate<Vector3()> get, Delegate<void(Vector3)> set, std::vector<Vector3> points, float duration,
            PathType type, int subdivisions)
      : Tween(duration),
        _get(std::move(get)),
        _set(std::move(set)),
        _points(std::move(points)),
        _type(type),
        _steps(type == PathType::Linear ? 1 : std::clamp(subdivisions, 1, 1000)) {}

 protected:
  void Begin() override {
    const Vector3 start = _get();
    if (IsRelative())
      for (Vector3& point : _points) point += start;
    // A path that already begins where the object is gets no second start point. A Bezier path
    // gets one regardless, because its waypoints come in threes behind the start.
    const bool isThere = !_points.empty() && (_points.front() - start).Magnitude() < 1e-4f;
    if (_type == PathType::CubicBezier || !isThere) _points.insert(_points.begin(), start);
    CutIntoSegments();
    // The entry 0 in front makes _lengths[n] the length after n steps. Two segments of 10 steps
    // give 21 entries, which do not descend, as the search in Apply requires.
    _lengths = {0};
    for (size_t step = 1; step <= _segments.size() * _steps; ++step)
      _lengths.push_back(_lengths.back() + (GetPoint(step) - GetPoint(step - 1)).Magnitude());
  }

  void Apply(float progress) override {
    // With one point there is nothing to cut. Begin puts the start into an empty list, so front()
    // exists.
    if (_segments.empty()) return _set(_points.front());
    // Clamped, so an ease that overshoots waits at the end of the path.
    const float length = Clamp01(progress) * _lengths.back();
    // Finds the first length greater than the one wanted. It differs from the one before it, so
    // the division below is not by 0 even if points repeat.
    const size_t next = std::upper_bound(_lengths.begin(), _lengths.end(), length) - _lengths.begin();
    // Nothing is greater at the very end, or on a path of length 0; the last point is then set
    // exactly.
    if (next == _lengths.size()) return _set(_segments.back()[3]);
    // With lengths 0, 2 and 6 and a wanted length of 3, next is 2 and the step is 1 + (3 - 2) / 4
    // = 1.25.
    _set(GetPoint(next - 1 + (length - _lengths[next - 1]) / (_lengths[next] - _lengths[next - 1])));
  }

 private:
  // Every kind of path is a row of cubic Bezier curves.
  void CutIntoSegments() {
    const std::vector<Vector3>& p = _points;
    if (_type == PathType::CubicBezier) {
      // Behind the start, each three points are a waypoint and the two handles that lead to it.
      // The first curve runs from p[0] to p[1] with handles p[2] and p[3], the next from p[1] to
      // p[4] with p[5] and p[6].
      for (size_t i = 1; i + 2 < p.size(); i += 3)
        _segments.push_back({p[i == 1 ? 0 : i - 3], p[i + 1], p[i + 2], p[i]});
      return;
    }
    for (size_t i = 0; i + 1 < p.size(); ++i) {
      // The direction at an inner Catmull-Rom point is half the way between its neighbours; the
      // two ends have one neighbour and use the straight way. A handle lies a third of that
      // direction from its point, which for a straight segment also makes the speed even.
      Vector3 leaving = p[i + 1] - p[i], arriving = leaving;
      if (_type == PathType::CatmullRom && i > 0) leaving = (p[i + 1] - p[i - 1]) / 2;
      if (_type == PathType::CatmullRom && i + 2 < p.size()) arriving = (p[i + 2] - p[i]) / 2;
      _segments.push_back({p[i], p[i] + leaving / 3, p[i + 1] - arriving / 3, p[i + 1]});
    }
  }

  Vector3 GetPoint(double step) const {
    // The last step belongs to the last segment: with two segments of 10, step 20 gives index 1
    // and t = 1, not an index past the end.
    const size_t index = std::min(size_t(step / _steps), _segments.size() - 1);
    const float t = float(step / _steps - index), u = 1 - t;
    const auto& [a, b, c, d] = _segments[index];
    return a * (u * u * u) + b * (3 * u * u * t) + c * (3 * u * t * t) + d * (t * t * t);
  }

  Delegate<Vector3()> _get;
  Delegate<void(Vector3)> _set;
  std::vector<Vector3> _points;
  PathType _type;
  int _steps;
  std::vector<std::array<Vector3, 4>> _segments;
  std::vector<float> _lengths;  // from the start to the end of each step
};

// Works out its offsets when it is made, and Apply just runs from one to the next. The first and
// the last are zero, so the shake leaves from the rest position and comes back to it.
class ShakeTween : public Tween {
  RT_LOCAL_OBJECT(ShakeTween, Tween)
  ShakeTween(Delegate<Vector3()> get, Delegate<void(Vector3)> set, float duration, const ShakeSettings& settings)
      : Tween(duration), _get(std::move(get)), _set(std::move(set)), _offsets(1) {
    // A vibrato of 10 over a duration of 2 gives 20 swings. The product is clamped as a double,
    // before a value too large for an int could be converted. At least 2 swings keep the divisor
    // swings - 1 below from being 0.
    const int swings = int(std::clamp(double(settings.vibrato) * std::min(GetDuration(), 1e6f), 2.0, 10000.0));
    // Swings spend nothing on axes without strength, so that a shake along one axis has all of it.
    const Vector3 strength = settings.strength;
    const Vector3 axes{float(strength.x != 0), float(strength.y != 0), float(strength.z != 0)};
    Vector3 direction = Random::OnUnitSphere();
    for (int i = 0; i < swings - 1; ++i) {
      direction = (direction * axes).Normalized();
      // When fading, 5 swings have the strengths 1, 0.75, 0.5 and 0.25 before the final zero.
      _offsets.push_back(direction * strength * (settings.fadesOut ? 1 - float(i) / (swings - 1) : 1));
      // The next swing goes to the opposite side, turned away by a random angle of up to
      // randomness.
      direction = Quaternion::AngleAxis(Random::Range(0.f, settings.randomness), Random::OnUnitSphere()) * -direction;
    }
    _offsets.emplace_back();
  }

 protected:
  void Begin() override { _rest = _get(); }
  void Apply(float progress) override {
    const float swing = Clamp01(progress) * (_offsets.size() - 1);
    // At progress 1 the index stays one short of the last offset, and the fraction of 1 reaches
    // it.
    const size_t index = std::min(size_t(swing), _offsets.size() - 2);
    _set(_rest + Lerp(_offsets[index], _offsets[index + 1], swing - index));
  }

 private:
  Delegate<Vector3()> _get;
  Delegate<void(Vector3)> _set;
  std::vector<Vector3> _offsets;
  Vector3 _rest;
};

// The length of the tag that the text begins with, or 0.
size_t MeasureTag(std::string_view text) {
  // The shortest tag has three characters, like <b>.
  if (text.size() < 3 || text[0] != '<') return 0;
  // Without a letter, slash or # behind it, the sign is plain text, as in "a < b". The cast is
  // needed because isalpha is undefined for negative values.
  if (!std::isalpha(static_cast<unsigned char>(text[1])) && text[1] != '/' && text[1] != '#') return 0;
  // Another "<" before the ">" means that the first one opened no tag.
  const size_t end = text.find_first_of("<>", 1);
  return end != text.npos && text[end] == '>' ? end + 1 : 0;
}

// Types the new text over the old one from the front, while the total length runs from that of the
// old to that of the new. Lengths count visible characters, so tags take no time when the text is
// rich.
class TextTween : public Tween {
  RT_LOCAL_OBJECT(TextTween, Tween)
  TextTween(Delegate<std::string()> get, Delegate<void(std::string)> set, std::string end, float duration, bool isRich)
      : Tween(duration), _get(std::move(get)), _set(std::move(set)), _end(std::move(end)), _isRich(isRich) {}

 protected:
  void Begin() override {
    _start = _get();
    if (IsRelative()) _end = _start + _end;
    // Cutting out everything is used just to count the characters without tags.
    _startLength = Cut(_start, 0, INT_MAX).length;
    _endLength = Cut(_end, 0, INT_MAX).length;
  }
  void Apply(float progress) override {
    if (progress <= 0 || progress >= 1) return _set(progress <= 0 ? _start : _end);
    // From "abcd" to "xy" at 0.5, typed is 1 and length 3, which gives "x" + "bc". A relative end
    // already contains the start, so typing sets in behind it; typed and length are then equal and
    // nothing of the old text is added.
    const int typed = RoundToInt(Lerp(IsRelative() ? _startLength : 0, _endLength, progress));
    const int length = RoundToInt(Lerp(_startLength, _endLength, progress));
    _set(Cut(_end, 0, typed).text + Cut(_start, typed, length).text);
  }

 private:
  struct Piece {
    std::string text;
    int length = 0;
  };
  // Returns the characters in that range among all of the text's tags, so that each tag keeps its partner.
  Piece Cut(std::string_view text, int from, int to) const {
    Piece piece;
    const char* end = text.data() + text.size();
    int index = 0;
    for (const char* at = text.data(); at < end;) {
      const char* begin = at;
      if (size_t tag = _isRich ? MeasureTag({at, end}) : 0) {
        piece.text.append(begin, at += tag);
        continue;
      }
      // Moves on by a whole character, so a cut does not split its bytes.
      NextCharacter(at, end);
      if (index >= from && index < to) piece.text.append(begin, at), ++piece.length;
      ++index;
    }
    // A piece without visible characters loses its tags too, so the old text leaves no empty ones
    // behind.
    return piece.length > 0 ? piece : Piece();
  }

  Delegate<std::string()> _get;
  Delegate<void(std::string)> _set;
  std::string _start, _end;
  int _startLength = 0, _endLength = 0;
  bool _isRich;
};

}  // namespace

Ref<Tween> Tweens::Path(Delegate<Vector3()> get, Delegate<void(Vector3)> set, std::vector<Vector3> waypoints,
                        float duration, PathType type, int subdivisions) {
  // Counts a waypoint and its two handles as three entries. A list of 4 is logged and drawn as
  // straight lines, since CutIntoSegments would leave out the incomplete rest.
  if (type == PathType::CubicBezier && waypoints.size() % 3 != 0) {
    LogError("A Bezier path needs two handles behind each waypoint; this one runs straight through its points.");
    type = PathType::Linear;
  }
  return Start(New<PathTween>(std::move(get), std::move(set), std::move(waypoints), duration, type, subdivisions));
}

Ref<Tween> Tweens::Shake(Delegate<Vector3()> get, Delegate<void(Vector3)> set, float duration, ShakeSettings settings) {
  // The fading is already in the offsets, and Linear keeps the swings even in time.
  return Start(New<ShakeTween>(std::move(get), std::move(set), duration, settings))->SetEase(Ease::Linear);
}

Ref<Tween> Tweens::Text(Delegate<std::string()> get, Delegate<void(std::string)> set, std::string end, float duration,
                        bool isRich) {
  return Start(New<TextTween>(std::move(get), std::move(set), std::move(end), duration, isRich));
}

}  // namespace rt
