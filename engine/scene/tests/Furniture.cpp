/*
 * Describes the classes of the header to the engine's reflection: bases, fields and, for Bell,
 * methods and a property. Options such as With, Formerly and Hidden belong to the one field they
 * follow. Members without an entry, such as the heard lists and seenInAfterLoad, stay out of the
 * description, so tests can use them as plain notes.
 */
#include "engine/scene/tests/Furniture.h"

#include "engine/core/Describe.h"

using namespace rt;
namespace scene_tests {

RT_CLASS(Drawer, RT_FIELD(label), RT_FIELD(depth), RT_FIELD(content));
RT_CLASS(Step, RT_FIELD(seconds));
RT_CLASS(Handle);
RT_CLASS(Knob, RT_BASES(Handle));
RT_CLASS(Say, RT_BASES(Step), RT_FIELD(text));
// The shown text is kept out of the save because AfterLoad fills it again from colour.
RT_CLASS(Finish, RT_BASES(rt::ISaveCallbacks), RT_MARK(Serializable), RT_FIELD(colour),
         RT_FIELD(shown).With(NotSerialized));
RT_CLASS(Doll, RT_FIELD(head), RT_FIELD(body), RT_FIELD(owner), RT_FIELD(inner).With(ByReference));
RT_CLASS(Picture, RT_BASES(rt::EngineObject), RT_FIELD(width), RT_FIELD(finish));
// Some object fields are marked ByReference and others, such as finish and samples, are not, so
// one class covers both ways of saving a Ref.
RT_CLASS(Cupboard, RT_BASES(rt::Behaviour, rt::ISaveCallbacks), RT_FIELD(count).Formerly("amount"), RT_FIELD(weight),
         RT_FIELD(title), RT_FIELD(wood), RT_FIELD(size), RT_FIELD(colour), RT_FIELD(numbers), RT_FIELD(points),
         RT_FIELD(bytes), RT_FIELD(drawers), RT_FIELD(lamp), RT_FIELD(neighbour), RT_FIELD(picture), RT_FIELD(finish),
         RT_FIELD(samples), RT_FIELD(first).With(ByReference), RT_FIELD(steps).With(ByReference),
         RT_FIELD(handle).With(ByReference), RT_FIELD(doll).With(ByReference), RT_FIELD(prices).With(Serialized),
         RT_FIELD(runs).With(NotSerialized), RT_FIELD(_secret).Hidden());
RT_CLASS(Menu, RT_BASES(rt::DataAsset), RT_FIELD(dish));
RT_CLASS(Bell, RT_BASES(rt::Behaviour), RT_FIELD(onRing), RT_FIELD(onCount), RT_FIELD(colour), RT_METHOD(Say),
         RT_METHOD(Show), RT_METHOD(Add), RT_METHOD(Ring), RT_METHOD(Break), RT_PROPERTY(Volume));

}  // namespace scene_tests
