/*
 * Renders launch arguments as one line of text, with the entries and the options added only when
 * there are some.
 */
#include "sub-apps/sub-app-system/launching/SubAppLaunchArgs.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"

namespace Kestrum::Nimbo::SubAppSys {

RT_CLASS(SubAppEntryData, RT_FIELD(label), RT_FIELD(resKey));
RT_CLASS(SubAppLaunchArgs);

std::string SubAppLaunchArgs::ToString() const {
  // An empty EntryResKey prints as "null", which means that no entry was asked for and the first
  // one is taken.
  std::string text = rt::Format("AppId: {0}, EntryResKey: {1}, NoSceneSwitching: {2},", AppId,
                                EntryResKey.empty() ? "null" : EntryResKey, NoSceneSwitching);
  if (!Entries.empty()) text += rt::Format("Entries: {0}. ", Entries.size());
  for (const SubAppEntryData& entry : Entries) text += "{label: " + entry.label + ", sceneKey: " + entry.resKey + "}, ";
  // Options may be missing or empty, and both end the text here.
  if (!Options || Options->empty()) return text;
  text += rt::Format("Options: {0}. ", Options->size());
  for (const auto& [key, value] : *Options) text += "{key: " + key + ", value: " + rt::Box(value).ToString() + ", }";
  return text;
}

}  // namespace Kestrum::Nimbo::SubAppSys
