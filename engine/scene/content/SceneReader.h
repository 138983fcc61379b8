#pragma once
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "engine/core/Box.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/content/AssetResolver.h"
#include "engine/scene/content/ContentText.h"

namespace rt {

// Makes objects from their text. What is damaged, or of a class that nobody knows, is logged with file and line and
// left out; the rest is made.
class SceneReader {
 public:
  SceneReader(const ContentText& content, const Ref<AssetResolver>& assets);

  // The root objects, in no scene yet: nothing but their constructors and AfterLoad has been called.
  std::vector<Ref<SceneObject>> ReadObjects();
  // The data asset that the text holds, none when it holds none.
  Ref<EngineObject> ReadAsset();

  using Names = std::span<const std::string_view>;
  // Finds what is wrong with a text without its assets and its game, in the order of the lines. An unknown class with a
  // namespace may be the game's: it is passed over with its fields, and so are those that the caller names.
  static std::vector<ContentText::Problem> Check(const ContentText& content, Names others = {});

  // Returns the class that content names so, or null. The engine's own also go without their "rt.".
  static const Type* LookUpClass(std::string_view name);
  // Reads a record as it stands behind the name of a field: "1 0 0 1", "#ff0000". FormatException for anything else.
  static Box ReadRecord(const Type& type, const std::string& text);

 private:
  using Node = ContentNode;
  SceneReader(const ContentText& content, std::vector<ContentText::Problem>& problems, Names others = {})
      : _content(content), _problems(&problems), _others(others) {}

  // A reference that is filled in once everything exists.
  struct Open {
    const Type* type;
    void* place;
    const Node* node;
  };

  Ref<SceneObject> ReadObject(const Node& node);
  void ReadObjectField(SceneObject& object, const Node& node);
  void ReadComponent(SceneObject& object, const Node& node);
  // Everything that an object or record holds, then what must be there although nothing is said of it.
  void ReadFields(const Type& type, void* self, const Node& node);
  void ReadField(const Type& type, void* self, const Node& node, std::vector<const void*>& seen);
  void FillOwned(const Type& type, void* self, const std::vector<const void*>& seen);
  bool ReadValue(const Type& type, void* to, const Node& node, bool byReference);
  bool ReadList(const Type& type, void* to, const Node& node, bool byReference);
  bool ReadMap(const Type& type, void* to, const Node& node, bool byReference);
  bool ReadReference(const Type& type, void* to, const Node& node);
  bool FindAsset(const Type& type, void* to, const Node& node);
  bool ReadOwned(const Type& type, void* to, const Node& node, bool byReference);
  bool Complain(const Node& node, const std::string& text) const;
  void ExpectAfterLoad(const Node& node, Object* object);
  void SetLabel(const Node& node, Object* object);
  void Connect(const Open& open);
  void Finish();
  const Type* FindClass(std::string_view name);
  const Type* FindClass(std::string_view name, const Type& base, const Node& node);
  // Makes an object of the class. Complains and returns none when the class cannot be made.
  Ref<Object> Make(const Type& type, const Node& node) const;

  const ContentText& _content;
  Ref<AssetResolver> _assets;
  std::vector<ContentText::Problem>* _problems = nullptr;  // while checking, in place of the log
  Names _others;
  std::unordered_map<std::string_view, Ref<Object>> _labels;
  std::vector<Open> _open;
  std::unordered_set<const Object*> _filled;  // of what the constructors had made
  std::vector<std::pair<Ref<Object>, uint32_t>> _loaded;  // to be told so, the inner ones first
  std::unordered_map<std::string_view, const Type*> _classes;
  int _depth = 0;  // of objects that are made because they must be there
};

}  // namespace rt
