/*
 * Checks how binary fields and their object references pass through the named contexts, the
 * library contexts and the older scheme by position. The fixture builds a small scene whose
 * component, Stove, sends two fields through its context in the save callbacks. The tests then
 * save, copy, destroy or replace parts of that scene, and compare the stored positions, the values
 * read back and the log. Small classes stand in for a value that cannot be written, a context that
 * records its hooks, and a library with its owner.
 */
#include "engine/core/Disposable.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/scene/content/SceneWriter.h"
#include "saving/stowbin-hybrid/scene-objects/DeprecatedSerializationCore.h"
#include "saving/stowbin-hybrid/scene-objects/SerializationHelper.h"
#include "saving/stowbin-hybrid/tests/Records.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Sample {

namespace Fields = Stowbin::SceneObjectFormatting;
using Fields::SerializationHelper;
using Fields::SerializeContextBase;
using rt::New;
using rt::Ref;
using rt::SceneObject;
using Stowbin::SerializerOptions;

// A component with two fields that only the binary serializer can write.
class Stove : public rt::Component, public rt::ISaveCallbacks {
  RT_OBJECT(Stove)
  void BeforeSave() override {
    // The inner names hide the members on purpose of the call: the action works on what it is
    // given and captures nothing.
    context->BeforeSerialize(*this, [](SerializeContextBase& context, Stove& stove, SerializerOptions& options) {
      context.SerializeField(stove.part, "part", options);
      context.SerializeField(stove.lid, "lid", options);
    });
  }
  void AfterLoad() override {
    context->AfterDeserialize(*this, [](SerializeContextBase& context, Stove& stove, SerializerOptions& options) {
      context.DeserializeField(stove.part, "part", options);
      context.DeserializeField(stove.lid, "lid", options);
    });
  }
  Ref<Fields::SelfSerializeContext> context = New<Fields::SelfSerializeContext>();
  Ref<IPart> part;
  Ref<rt::Transform> lid;
};

// Only the context is described to the engine, so part and lid reach a loaded or copied Stove
// through the context alone.
RT_CLASS(Stove, RT_BASES(rt::Component, rt::ISaveCallbacks), RT_FIELD(context));

namespace {

using Ints = std::vector<int32_t>;

class Contexts : public testing::Test {
 protected:
  // The references of part come in the order left, none, right, kitchen, and lid repeats right.
  // The positions expected below follow from this.
  Contexts() {
    left->GetTransform()->SetParent(kitchen->GetTransform());
    right->GetTransform()->SetParent(kitchen->GetTransform());
    planes->planes = {left->GetTransform(), nullptr, right->GetTransform()};
    planes->target = kitchen;
    stove->part = planes;
    stove->lid = right->GetTransform();
  }
  // The children go with their parent, so left and right need no call of their own.
  ~Contexts() override { rt::DestroyImmediate(kitchen); }

  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<SceneObject> kitchen = New<SceneObject>("kitchen"), left = New<SceneObject>("left"),
                   right = New<SceneObject>("right");
  Ref<Stove> stove = kitchen->AddComponent<Stove>();
  Ref<Planes> planes = New<Planes>();
};

TEST_F(Contexts, ReferencesSurviveSavingAndCopying) {
  // Writing the scene calls BeforeSave, which fills the context that is examined next.
  std::string text = rt::SceneWriter(nullptr).WriteObjects({&kitchen, 1});
  EXPECT_EQ(stove->context->serializedData.at(0).data, Bytes("07 02 07 01 03 00*3 01 00 01 01"));
  // Four references that are not null lead to three objects, because part and lid share right.
  EXPECT_EQ(stove->context->GetObjectRefs().size(), 3u);
  // Left is 0, right is 1 and kitchen is 2; the missing plane keeps its place as -1.
  EXPECT_EQ(stove->context->GetObjectRefMappings().at(0).refDataList, (Ints{0, -1, 1, 2}));
  EXPECT_EQ(stove->context->GetObjectRefMappings().at(1).refDataList, Ints{1});

  rt::ContentText content(text, "kitchen");
  // A loaded scene and a copy must both refer to their own children, not to those of the first
  // kitchen.
  for (Ref<SceneObject> other : {rt::SceneReader(content, nullptr).ReadObjects().at(0), rt::Copy(kitchen)}) {
    Ref<Stove> copy = other->GetComponent<Stove>();
    Ref<Planes> read = rt::Cast<Planes>(copy->part);
    Ref<rt::Transform> root = other->GetTransform();
    EXPECT_EQ(read->planes, (std::vector<Ref<rt::Transform>>{root->GetChild(0), nullptr, root->GetChild(1)}));
    EXPECT_TRUE(read->target == other && copy->lid == root->GetChild(1));
    rt::DestroyImmediate(other);
  }
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
}

TEST_F(Contexts, WhatIsDestroyedMissingOrOfAnotherClassReadsAsNone) {
  rt::DestroyImmediate(left);
  stove->BeforeSave();
  // The references start afresh at each writing, so right is now 0 and kitchen 1, while the
  // destroyed left counts as none.
  EXPECT_EQ(stove->context->GetObjectRefMappings().at(0).refDataList, (Ints{-1, -1, 0, 1}));
  // Kitchen is a SceneObject, but lid needs a Transform, so this reference is to be refused.
  stove->context->SetObjectRefMapping("lid", 0, kitchen);
  stove->context->SetSerializedData("part", Bytes("07 01 09 05 00*3 01*5"));
  stove->AfterLoad();
  // The row -1, -1, 0, 1 gives none, none and right; kitchen is refused as no Transform, and a
  // fifth reference lies past the row.
  EXPECT_EQ(planes->planes,
            (std::vector<Ref<rt::Transform>>{nullptr, nullptr, right->GetTransform(), nullptr, nullptr}));
  EXPECT_TRUE(stove->lid.IsNull());
  // One for kitchen as lid, and one for kitchen as a plane.
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);
}

// A part that the serializer does not know as a member of IPart, so writing it fails.
class Stranger : public rt::Object, public IPart {
  RT_LOCAL_OBJECT(Stranger, IPart)
};

TEST_F(Contexts, AFieldThatFailsIsLoggedAndTheOthersGoOn) {
  stove->BeforeSave();
  std::vector<uint8_t> before = stove->context->serializedData.at(0).data;
  stove->part = New<Stranger>();
  // Written after the failing part, to show that the action goes on.
  stove->lid = left->GetTransform();
  stove->BeforeSave();
  EXPECT_TRUE(log.Contains("Stranger is not a member"));
  // The failed writing has not replaced the bytes of the one before.
  EXPECT_EQ(stove->context->serializedData.at(0).data, before);

  // Hex 63 is the tag 99 that the log names below.
  stove->context->SetSerializedData("part", Bytes("63"));
  // Cleared so that only a reading can bring left back.
  stove->lid = nullptr;
  stove->AfterLoad();
  EXPECT_TRUE(log.Contains("invalid tag 99"));
  EXPECT_TRUE(rt::Is<Stranger>(stove->part) && stove->lid == left->GetTransform());
}

// Adds one character for each hook: brackets around a whole run, small letters before a field and
// capitals after it.
class Watched : public Fields::SelfSerializeContext {
  RT_LOCAL_OBJECT(Watched, Fields::SelfSerializeContext)
  void OnBeforeSerializing(rt::Object&) override { calls += "("; }
  void OnBeforeSerialized(rt::Object&) override { calls += ")"; }
  void OnAfterDeserializing(rt::Object&) override { calls += "["; }
  void OnAfterDeserialized(rt::Object&) override { calls += "]"; }
  void OnSerializingField(Fields::FieldValue, const std::string&, SerializerOptions&) override { calls += "w"; }
  void OnSerializedField(Fields::FieldValue, const std::string&, SerializerOptions&) override { calls += "W"; }
  void OnDeserializingField(Fields::FieldValue, const std::string&, SerializerOptions&) override { calls += "r"; }
  void OnDeserializedField(Fields::FieldValue, const std::string&, SerializerOptions&) override { calls += "R"; }
  std::string calls;
};

TEST_F(Contexts, HooksFrameWhatReallyHappens) {
  auto context = New<Watched>();
  stove->context = context;
  stove->part = New<Stranger>();
  // Gives only "[]", since an unfilled context skips its fields along with their hooks.
  stove->AfterLoad();  // never written
  stove->BeforeSave();
  stove->AfterLoad();
  // Without an action the call returns before it forgets the references, so the count below is
  // still 1.
  context->BeforeSerialize(*stove, nullptr);
  // The part fails in writing and leaves a lone "w", while lid gives "wW". In reading both give
  // "rR", although no bytes are stored for part.
  EXPECT_EQ(context->calls, "[](wwW)[rRrR]");
  EXPECT_EQ(context->GetObjectRefs().size(), 1u);

  Ref<SerializerOptions> used;
  auto unnamed = [&](SerializeContextBase& context, Stove&, SerializerOptions& options) {
    // Kept beyond the action to see what state the options are in after it has thrown.
    used = &options;
    context.SerializeField(1, "", options);
  };
  context->calls.clear();
  EXPECT_THROW(context->BeforeSerialize(*stove, unnamed), rt::ArgumentNullException);
  // The throw skips the closing hook, but the next checks show that the options were cleared and
  // given back.
  EXPECT_EQ(context->calls, "(");
  EXPECT_FALSE(used->serviceProvider->GetService(SerializerOptions::StaticType()));
  EXPECT_THROW(SerializationHelper::ReturnOptions(used), rt::InvalidOperationException);
  // The pool hands out the same options again.
  EXPECT_EQ(SerializationHelper::RentOptions(context), used);
  // Fresh options have no provider of a context, so the field is refused before anything is
  // written.
  EXPECT_THROW(context->SerializeField(1, "one", *New<SerializerOptions>()), rt::NotSupportedException);
}

// Looking up an unknown key adds an empty map and returns it. Disposal empties the entries, which
// lets a test see that it happened.
class Pack : public rt::Object, public Fields::IStowbinDataLibrary, public rt::IDisposable {
  RT_LOCAL_OBJECT(Pack, Fields::IStowbinDataLibrary, rt::IDisposable)
  Fields::DataMap GetData(const std::string& key) override { return entries[key]; }
  void Dispose() override { entries.clear(); }
  std::map<std::string, Fields::DataMap> entries;
};

class Entity : public rt::Object, public Fields::ILibraryStowbinable {
  RT_LOCAL_OBJECT(Entity, Fields::ILibraryStowbinable)
  std::string GetKey() const override { return context->GetKey(); }
  void UpdateKey(const std::string& key) override { context->SetKey(SerializationHelper::BuildKey(key, "conf")); }
  // The slot keeps the library that was found first, so a change in the registry needs a new
  // Entity to be noticed.
  Ref<Fields::IStowbinDataLibrary> GetLibrary() override {
    SerializationHelper::GetStowbinLibraryByName(library, "pack");
    return library;
  }
  int Load(const std::string& key) {
    // Stays -1 when nothing is stored under the key.
    int size = -1;
    // The key has to be set before the reading, which fetches the data by it.
    UpdateKey(key);
    // Does what loading by the engine would do: without it the context counts as unfilled and
    // skips the field.
    context->AfterLoad();
    context->AfterDeserialize(*this, [&](SerializeContextBase& context, Entity&, SerializerOptions& options) {
      context.DeserializeField(size, "size", options);
    });
    return size;
  }
  Ref<Fields::LibrarySerializeContext> context = New<Fields::LibrarySerializeContext>();
  Ref<Fields::IStowbinDataLibrary> library;
};

TEST_F(Contexts, ALibraryHoldsTheFieldsOfEachKey) {
  auto pack = New<Pack>();
  pack->entries = {{"cup@conf", {{"size", Write(3)}}}, {"cup@lid.conf", {{"size", Write(4)}}}};
  Fields::StowbinDataLibraryMan::RegisterLibrary("pack", pack);
  auto entity = New<Entity>();
  EXPECT_EQ((Ints{entity->Load("cup"), entity->Load("cup@lid"), entity->Load("pot")}), (Ints{3, 4, -1}));

  Fields::StowbinDataLibraryMan::UnRegisterLibrary("pack");
  // A second removal of the same name does nothing.
  Fields::StowbinDataLibraryMan::UnRegisterLibrary("pack");
  EXPECT_TRUE(pack->entries.empty());
  // The earlier entity still holds the pack in its slot, so a new one is needed to miss it.
  entity = New<Entity>();
  EXPECT_EQ((Ints{entity->Load("cup"), entity->Load("cup")}), (Ints{-1, -1}));
  // The first load puts an empty library in the slot, so the second finds it filled and logs
  // nothing.
  EXPECT_EQ(log.Lines().size(), 1u);
  EXPECT_TRUE(log.Contains("StowbinDataLibraryNotFoundException: pack"));

  EXPECT_EQ(ErrorOf([&] {
              // Stove does not implement ILibraryStowbinable, so the context has no library to ask
              // and the reading throws.
              entity->context->AfterDeserialize(*stove, [](SerializeContextBase&, Stove&, SerializerOptions&) {});
            }),
            "NotSupportedException: LibrarySerializeContext's parent has to be implement LibrarySerializeContext");
}

using Older = Fields::DeprecatedSerializationCore;

TEST_F(Contexts, TheOlderSchemeNumbersAllReferencesInOneRow) {
  Older::Data data;
  auto write = [&] {
    Older::BeforeSerialize(*stove, data, [](Stove& stove, const Older::Data& data, SerializerOptions& options) {
      Older::SerializeField(data, stove.part, 0, options);
      // Index 1 is left out, so an empty entry lies between the two fields.
      Older::SerializeField(data, stove.lid, 2, options);
      // A negative index is thrown to the caller, not logged like a failure of the serializer.
      EXPECT_THROW(Older::SerializeField(data, 1, -1, options), rt::IndexOutOfRangeException);
    });
  };
  write();
  // The first four places belong to part and the last to lid, which meets right again at position
  // 1 and raises its count to 2.
  EXPECT_EQ(data->fieldObjMappings, (Ints{0, -1, 1, 2, 1}));
  EXPECT_EQ(data->objectRefs.at(1).count, 2);

  rt::DestroyImmediate(left);
  stove->lid = nullptr;
  Older::AfterDeserialize(*stove, data, [](Stove& stove, const Older::Data& data, SerializerOptions& options) {
    // Indexes -1, 1 and 3 are negative, empty and past the end. They are skipped without taking a
    // reference, so lid still finds its own in the fifth place.
    for (int index : {0, -1, 1, 3}) Older::DeserializeField(stove.part, data, index, options);
    Older::DeserializeField(stove.lid, data, 2, options);
  });
  // The destroyed left reads as none without a log entry, while the others come back.
  EXPECT_TRUE(planes->planes.at(0).IsNull() && planes->target == kitchen && stove->lid == right->GetTransform());
  EXPECT_EQ(log.Lines(), std::vector<std::string>());

  // Unused entries go from the end; one before a used entry keeps its place until a single object takes it.
  planes->target = nullptr;
  write();
  // Kitchen is no longer referred to and goes from the end; the emptied entry of left stays before
  // right.
  ASSERT_EQ(data->objectRefs.size(), 2u);
  Ints indexes(3);
  // The SceneObject right is not the Transform stored at 1, so it takes the free entry 0. The
  // Transform is found at 1, and the destroyed left gives -1.
  Older::SerializeObject(data, right, indexes[0]);
  Older::SerializeObject(data, stove->lid, indexes[1]);
  Older::SerializeObject(data, left, indexes[2]);
  EXPECT_EQ(indexes, (Ints{0, 1, -1}));
  Ref<SceneObject> object;
  Older::DeserializeObject(data, object, 0);
  // There is no position 2, so the object from the call before stays.
  Older::DeserializeObject(data, object, 2);
  EXPECT_EQ(object, right);
  // Position 1 holds a Transform, which cannot go into a reference to a SceneObject.
  EXPECT_THROW(Older::DeserializeObject(data, object, 1), rt::InvalidCastException);
}

}  // namespace
}  // namespace Sample
