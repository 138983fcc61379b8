#pragma once
#include "engine/text/DateTime.h"
#include "foundation/ksjson/KSJsonConversionContext.h"
#include "foundation/ksjson/KSJsonSource.h"

namespace Kestrum::Brio {

// One conversion of JSON values into typed ones. Lists and dictionaries log what goes wrong in them and stay empty;
// every other failure is raised.
class KSJsonConverter {
 public:
  // Writes over a value that is as its constructor left it.
  void Fill(const KSJsonSource& source, const rt::Type& type, void* place) { Convert(source, type, place, true); }
  // A value of the type in a box; for a class an object of it.
  rt::Box Make(const KSJsonSource& source, const rt::Type& type);

 private:
  void Convert(const KSJsonSource& source, const rt::Type& type, void* place, bool isFresh);
  bool ConvertByHandler(const KSJsonSource& source, const rt::Type& type, void* place);
  void ConvertEnum(const KSJsonSource& source, const rt::Type& type, void* place);
  void ConvertRecord(const KSJsonSource& source, const rt::Type& type, void* place, bool isFresh);
  void ConvertArray(const KSJsonSource& source, const rt::Type& type, void* place);
  void ConvertList(const KSJsonSource& source, const rt::Type& type, void* place);
  void ConvertDictionary(const KSJsonSource& source, const rt::Type& type, void* place);
  void ConvertItem(const KSJsonSource& source, const rt::Type& type, const rt::Type* itemType, void* place);
  rt::Ref<rt::Object> MakeObject(const KSJsonSource& source, const rt::Type& type);
  rt::DateTime MakeDateTime(const KSJsonSource& source);
  void FindMemberValues(const KSJsonSource& source, const KSJsonConversionContext::TypeCache& cache, bool isFast);
  void FillMembers(const KSJsonSource& source, const rt::Type& type, void* self);

  KSJsonConversionContext _context;
  std::vector<KSJsonSource> _found;  // the members' values of all records that are being filled
};

}  // namespace Kestrum::Brio
