#pragma once
#include "sub-apps/server-data/BundleSubAppDataModel.h"

namespace App::Main {

enum class SegmentNameMatchMode : int32_t {
  FullName = 0,  // a segment's key, "en[s$intro]"
  ShortName = 1  // its name, for its keys in all languages that the device wants
};
RT_ENUM(SegmentNameMatchMode, FullName, ShortName)

// Compares what the server offers of a sub-app with what is installed, and lists the archives that have to be
// downloaded. The Async forms first wait until nobody unpacks into the folder. Letter case of a language counts.
class SubAppDataModelHelper {
 public:
  using Model = rt::Ref<SubAppModel>;
  using Data = SubAppModel::Data;
  using Names = SubAppModel::Names;

  // -1 when the server's version is older than the installed one, 0 for the same, 1 when it is newer or no whole
  // version is installed.
  static int CheckServerDataVersionResult(const Model& model, const Data& data);

  // The base content, the code, one language and, if wanted, every segment.
  static Resources GetDownloadFiles(const Model& model, const Data& data, const std::string& lang,
                                    bool includeAllSegments);
  static Resources GetDownloadFiles(const Model& model, const Data& data, const std::string& lang,
                                    bool includeAllSegments, int serverDataVersionResult);
  static rt::Task<Resources> GetDownloadFilesAsync(Model model, Data data, std::string lang, bool includeAllSegments,
                                                   rt::CancelToken token = {});
  static rt::Task<Resources> GetDownloadFilesAsync(Model model, Data data, std::string lang, bool includeAllSegments,
                                                   int serverDataVersionResult, rt::CancelToken token = {});

  // Segments, and the one that belongs to all of them.
  static Resources GetSegmentDownloadFiles(const Model& model, const Data& data, const Names& segmentNames,
                                           const std::string& lang, SegmentNameMatchMode matchMode);
  static rt::Task<Resources> GetSegmentDownloadFilesAsync(Model model, Data data, Names segmentNames, std::string lang,
                                                          SegmentNameMatchMode matchMode, rt::CancelToken token = {});

  // These return the files of one segment alone. A name is taken for a short one unless it is a key and FullName is
  // wanted.
  static Resources GetSegmentDownloadFiles(const Model& model, const Data& data, const std::string& segmentName,
                                           const std::string& lang, SegmentNameMatchMode matchMode);
  static rt::Task<Resources> GetSegmentDownloadFilesAsync(Model model, Data data, std::string segmentName,
                                                          std::string lang, SegmentNameMatchMode matchMode,
                                                          rt::CancelToken token = {});

 private:
  static bool CheckNeedsDownload(const Model& model, const Data& data, const std::string& key,
                                 int serverDataVersionResult);
  static rt::Task<> WaitForUnsafeMark(Data data, std::string segmentName, rt::CancelToken token);
  static void AppendSegment(Resources& result, const Model& model, const Data& data, const std::string& segmentName,
                            bool isShortName, int serverDataVersionResult);
};

}  // namespace App::Main
