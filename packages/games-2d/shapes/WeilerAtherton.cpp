// Follows the outlines of two polygons from crossing to crossing.
#include <cmath>
#include <deque>

#include "games-2d/shapes/Slicer2D.h"

namespace Kestrum::Modules::External::Slice2D {
namespace {

using MathLib::Geometric;
using Node = DbNode<Vector2D>;
using NodeList = std::vector<Node*>;

constexpr float kShortestEdgeSquared = 5e-5f;

float SqrDistance(rt::Vector3 a, rt::Vector3 b) { return (a - b).SqrMagnitude(); }

bool AreParallel(rt::Vector3 a, rt::Vector3 b) {
  const float lengths = std::sqrt(a.SqrMagnitude() * b.SqrMagnitude());
  if (lengths < 1e-15f) return true;
  const float cosine = std::clamp((a.x * b.x + a.y * b.y + a.z * b.z) / lengths, -1.f, 1.f);
  const float degrees = std::acos(cosine) * 57.29578f;
  return degrees == 0 || degrees == 180;
}

class Crossing {
 public:
  Crossing(const Polygon& a, const Polygon& b) : _a(a), _b(b), _onA(a.size()), _onB(b.size()) {
    for (size_t i = 0; i < a.size(); ++i)
      for (size_t j = 0; j < b.size(); ++j) Meet(i, j);
  }

  // The ways in and out must come in pairs, or there is nothing to follow.
  bool CanBeFollowed() const { return !_in.empty() && _in.size() == _outCount; }

  std::vector<NodeList> Follow(PolyCollectionType type) {
    std::vector<NodeList> found;
    if (type != PolyCollectionType::AUNIONB && type != PolyCollectionType::ASUBB) return found;
    Link(_a, _onA, &Vector2D::crossA, &Node::PrevCliped, &Node::NextCliped);
    Link(_b, _onB, &Vector2D::crossB, &Node::PrevClip, &Node::NextClip);
    for (Node* start : _in) {
      NodeList nodes;
      bool isOnA = true;
      Node* node = start;
      do {
        nodes.push_back(node);
        node = isOnA ? node->PrevCliped : type == PolyCollectionType::AUNIONB ? node->PrevClip : node->NextClip;
        if (node->Data.type != IntersectionType::NONE) isOnA = !isOnA;
        // Touching edges can lead into a ring that does not come back to its start.
      } while (node != start && nodes.size() <= 2 * _nodes.size());
      if (node != start) continue;
      DropShortEdges(nodes);
      if (nodes.size() > 2) found.push_back(std::move(nodes));
    }
    DropDuplicates(found);
    return found;
  }

 private:
  void Add(const Vector2D& point, size_t i, size_t j) {
    Node* node = &_nodes.emplace_back(Node{point});
    if (point.type == IntersectionType::IN) _in.push_back(node);
    if (point.type == IntersectionType::OUT) ++_outCount;
    _onA[i].push_back(node);
    _onB[j].push_back(node);
  }

  void Meet(size_t i, size_t j) {
    const rt::Vector3 a1 = _a[i], a2 = _a[(i + 1) % _a.size()], b1 = _b[j], b2 = _b[(j + 1) % _b.size()];
    if (Geometric::LineLine(a1, a2, b1, b2)) {
      const Vector2D point = SliceMath::GetCrossPoint(a1, a2, b1, b2);
      if (point.type != IntersectionType::NONE) Add(point, i, j);
      return;
    }
    if (!AreParallel(a1 - a2, b1 - b2)) return;
    // Edges that run along each other touch at their ends, which count as ways in and out by turns.
    const float lengthA = SqrDistance(a1, a2), lengthB = SqrDistance(b1, b2);
    auto touch = [&](rt::Vector3 point, float crossA, float crossB) {
      Add({point.x, point.y, crossA, crossB, {}, _touch}, i, j);
      _touch = _touch == IntersectionType::IN ? IntersectionType::OUT : IntersectionType::IN;
    };
    // Crossings are sorted by these, so none may be NaN: an edge can be without length, or endless.
    auto getPlace = [](float distance, float length) {
      const float place = distance / length;
      return std::isfinite(place) ? place : 0;
    };
    if (Geometric::PointInLine(a1, b1, b2)) touch(a1, 0, getPlace(SqrDistance(a1, b1), lengthB));
    if (Geometric::PointInLine(b1, a1, a2)) touch(b1, getPlace(SqrDistance(b1, a1), lengthA), 0);
    if (Geometric::PointInLine(a2, b1, b2)) touch(a2, 1, getPlace(SqrDistance(a2, b1), lengthB));
    if (Geometric::PointInLine(b2, a1, a2)) touch(b2, getPlace(SqrDistance(b2, a1), lengthA), 1);
  }

  // Threads the polygon's corners, and the crossings on each edge, into a ring.
  void Link(const Polygon& poly, std::vector<NodeList>& crossings, float Vector2D::*place, Node* Node::*previous,
            Node* Node::*next) {
    NodeList ring;
    for (size_t i = 0; i < poly.size(); ++i) {
      ring.push_back(&_nodes.emplace_back(Node{{poly[i].x, poly[i].y}}));
      std::ranges::sort(crossings[i], {}, [place](Node* node) { return node->Data.*place; });
      ring.insert(ring.end(), crossings[i].begin(), crossings[i].end());
    }
    for (size_t i = 0; i < ring.size(); ++i) {
      Node* after = ring[(i + 1) % ring.size()];
      ring[i]->*next = after;
      after->*previous = ring[i];
    }
  }

  static void DropShortEdges(NodeList& nodes) {
    const NodeList all = nodes;
    auto isNear = [](Node* a, Node* b) { return (a->Data - b->Data).GetSqrMagnitude() < kShortestEdgeSquared; };
    nodes.clear();
    for (size_t i = 0; i < all.size(); ++i) {
      const bool isCrossing = all[i]->Data.type != IntersectionType::NONE;
      if (isCrossing &&
          (isNear(all[i], all[(i + all.size() - 1) % all.size()]) || isNear(all[i], all[(i + 1) % all.size()])))
        continue;
      nodes.push_back(all[i]);
    }
  }

  static void DropDuplicates(std::vector<NodeList>& polys) {
    auto isSame = [](const NodeList& a, const NodeList& b) {
      return a.size() == b.size() && std::ranges::all_of(a, [&](Node* node) {
               return std::ranges::any_of(
                   b, [&](Node* other) { return node->Data.x == other->Data.x && node->Data.y == other->Data.y; });
             });
    };
    for (size_t i = 0; i < polys.size(); ++i)
      polys.erase(std::remove_if(polys.begin() + i + 1, polys.end(),
                                 [&](const NodeList& other) { return isSame(polys[i], other); }),
                  polys.end());
  }

  const Polygon& _a;
  const Polygon& _b;
  std::deque<Node> _nodes;
  std::vector<NodeList> _onA, _onB;  // the crossings on each edge
  NodeList _in;
  size_t _outCount = 0;
  IntersectionType _touch = IntersectionType::IN;
};

}  // namespace

std::vector<Polygon> WeilerAtherton(Polygon& a, Polygon& b, PolyCollectionType type) {
  Geometric::MakeCounterClockwise(a);
  Geometric::MakeCounterClockwise(b);
  Crossing crossing(a, b);
  if (!crossing.CanBeFollowed()) return {a};
  std::vector<Polygon> result;
  float whole = 0, largest = 0;
  for (const NodeList& nodes : crossing.Follow(type)) {
    Polygon& polygon = result.emplace_back();
    for (const Node* node : nodes) polygon.push_back({node->Data.x, node->Data.y, 0});
    const float area = Geometric::PolyArea(polygon);
    whole += area;
    largest = std::max(largest, area);
  }
  // Where edges touch, or a stroke crosses itself, the walk can go round the wrong side: too much or too little is
  // left. The smaller outlines of a union lie around gaps in it.
  const float areaA = Geometric::PolyArea(a), areaB = Geometric::PolyArea(b), united = 2 * largest - whole;
  const bool isSound = type == PolyCollectionType::AUNIONB
                           ? united > std::max(areaA, areaB) * 0.999f && united < (areaA + areaB) * 1.001f
                           : whole < areaA * 1.001f;
  if (!isSound) return {a};
  return result;
}

}  // namespace Kestrum::Modules::External::Slice2D
