/*
 * Gives the tests a module that, once Start is invoked, listens for mail in three ways and answers
 * ask, each handler reporting by a nested send under another key so that the test hears who was
 * called.
 */
#include "engine/core/Describe.h"
#include "services/zqv/cast/Cast.h"

namespace Hotfix_postman {

using ::ZQV::Cast;

class Answerer : public rt::Object, public Cast::IQueryProcessor {
  RT_OBJECT(Answerer)
  bool IsAsync() const override { return false; }
  rt::Ref<Cast::Answer> Process(const rt::Ref<::Kestrum::Brio::KSJsonObject>& data, const rt::CancelToken&) override {
    return rt::New<Cast::Answer>(rt::New<Cast::AnswerResult>(true, "postman got " + data->ToString()));
  }
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
  // Listens with a method, a function and a lambda, which all report what they got.
  void Start() {
    Cast::GetDefault()->Add("mail", {this, &AppBehaviour::OnMail});
    Cast::GetDefault()->Add("mail", &OnMailToo);
    // The text lives inside the closure, since Start has returned before a mail comes.
    Cast::GetDefault()->Add("mail", [sender = std::string("lambda")] { Report(sender); });
    Cast::GetDefault()->AddQueryProcessor("ask", rt::New<Answerer>());
  }

 private:
  static void Report(const std::string& text) { Cast::GetDefault()->Send("report", text); }
  void OnMail(const rt::Box& data) { Report("method " + data.ToString()); }
  static void OnMailToo(const rt::Box& data) { Report("function " + data.ToString()); }
};

RT_CLASS(Answerer, RT_BASES(ZQV::Cast::IQueryProcessor));
// Start is named here so that the test can invoke it by its text.
RT_CLASS(AppBehaviour, RT_METHOD(Start));

}  // namespace Hotfix_postman
