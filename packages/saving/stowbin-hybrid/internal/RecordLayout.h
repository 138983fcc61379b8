#pragma once
#include "saving/stowbin-hybrid/internal/Formatter.h"

namespace Stowbin::Internal {

// The members of a class or struct by their orders, and the envelope around them. `self` points to the type itself.
class RecordLayout {
 public:
  // StowbinSerializationException where the orders are no valid table.
  explicit RecordLayout(const rt::Type& type);

  void Write(Writer& writer, const void* self) const;
  // Both read what follows the header byte, which is `slotCount`. In a new record the members that the data lacks
  // become zero; an existing one keeps them, and after a failure all that are not collections.
  void ReadIntoNew(Reader& reader, int slotCount, void* self) const;
  void ReadIntoExisting(Reader& reader, int slotCount, void* self) const;
  void Clear(void* self) const;

  // The collection that a class marked SharedCollection stands for.
  const Formatter& GetOnlyCollection() const;
  void* GetFirstMember(void* self) const { return PlaceOf(_members.front(), self); }

 private:
  struct Member {
    int order;
    const rt::Type* type;
    const Formatter* formatter;
    const rt::Type* base;  // that declares it; null for the type itself
    size_t offset;
    bool isArray;
  };
  // One step of writing: a member, or a row of members whose memory is copied as one piece.
  struct Step {
    const Member* first;
    size_t imageSize;  // 0 where the member's formatter writes it
  };

  void FindMembers();
  void PlanWriting();
  void* PlaceOf(const Member& member, const void* self) const;
  void ReadMembers(Reader& reader, int slotCount, void* self, bool clearMissing) const;
  void ReadLengths(Reader& reader, std::span<uint32_t> lengths) const;

  const rt::Type& _type;
  bool _hasLengths;
  std::vector<Member> _members;
  std::vector<Step> _steps;
  // The count of slots and one byte for the length of each, filled in where it is always the same.
  std::vector<uint8_t> _header;
};

}  // namespace Stowbin::Internal
