/*
 * Turns one table of translations into a lookup map for each message, and plays voice clips
 * through hooks that AudioNeighbour holds. A language code picks the text or the clip's path, and
 * that path is also the key under which a running player is kept in SoundHandles. An entry goes in
 * once the play hook has returned a player, and leaves when the clip ends or is stopped. All tips
 * objects share the hooks, but each has its own handles and locks.
 */
#include "games-2d/sub-app-layer/download/SubAppDownloadTips.h"

#include "engine/core/Describe.h"
#include "engine/lua/LuaExport.h"
#include "games-2d/sub-app-layer/AudioNeighbour.h"
#include "services-2d/app-data/Info.h"

// SoundLocks has to stay in this list: the class itself only reads and clears locks, it adds none.
RT_CLASS(Kestrum::Modules::SubAppSys::SubAppDownloadTips, RT_METHOD(DownloadingSndPath), RT_METHOD(DownloadFailSndPath),
         RT_METHOD(NoNetWorkSndPath), RT_METHOD(UnEnoughSndPath), RT_METHOD(DownloadingWord),
         RT_METHOD(DownloadFailWord), RT_METHOD(NoNetWorkWord), RT_METHOD(UnEnoughWord), RT_METHOD(IsSoundPlaying),
         RT_METHOD(IsSoundLock), RT_METHOD(PlayTipSound), RT_METHOD(StopTipSound), RT_METHOD(StopTipAllSound),
         RT_METHOD(Dispose), RT_FIELD(SoundHandles), RT_FIELD(SoundLocks), RT_FIELD(SoundHandle));
RT_LUA(Kestrum::Modules::SubAppSys::SubAppDownloadTips);

namespace Kestrum::Modules::SubAppSys {
namespace {

struct Tip {
  // The rows below fill these by position, so a new message needs its text at the same place in
  // every row.
  const char *language, *downloading, *downloadFail, *noNet, *unEnough;
};
// The "en" row must stay, as codes without a row fall back to it.
constexpr Tip kTips[] = {
    {"zh", "正在下载，请稍候。", "下载失败，稍后再试试吧!", "网络没有了，让爸爸妈妈来帮忙吧", "下载空间不足！"},
    {"zht", "正在下載，請稍候。", "下載失敗，稍後再試試吧!", "網路沒有了，讓爸爸媽媽來幫忙吧。", "下載空間不足！"},
    {"ja", "ダンロード中です。ちょっと待ってね。", "ダウンロードできませんでした。後でもう一度やってみてね。",
     "インターネットにつながっていません。おうちの人に聞いてみてね",
     "空き容量が足りないみたい。おうちの人に聞いてみてね"},
    {"ko", "다운로드 중입니다. 잠시 기다리세요.", "다운로드에 실패했습니다. 나중에 다시 시도하세요.",
     "인터넷이 연결되지 않습니다. 엄마 아빠에게 도움을 청하세요.", "저장 공간이 부족합니다!"},
    {"fr", "Téléchargement en cours, veuillez patienter.", "Le téléchargement a échoué, veuillez réessayer plus tard.",
     "Pas de connexion Internet, demandez de l'aide à votre père ou à votre mère.",
     "Mémoire disponible insuffisante !"},
    {"ru", "Выполняется загрузка, подожди.", "Сбой загрузки, повтори попытку позже.",
     "Подключение к Интернету отсутствует, попроси папу или маму помочь тебе.",
     "Недостаточно места для хранения данных!"},
    {"pt", "Baixando, aguarde.", "O download falhou; tente de novo mais tarde.",
     "Sem internet! Peça ajuda ao papai ou à mamãe.", "Sem espaço de armazenamento!"},
    {"es", "Descargando. Espera.", "La descarga falló. Vuelve a intentarlo más tarde.",
     "No hay Internet. Pide ayuda a tu papá o tu mamá.", "¡No hay suficiente espacio disponible!"},
    {"ar", "جارٍ التنزيل، يُرجى الانتظار.", "فشل التنزيل، يُرجى إعادة المحاولة لاحقًا.",
     "لا يوجد اتصال بالإنترنت، يرجى طلب المساعدة من والدك أو والدتك.", "لا توجد مساحة كافية للتخزين!"},
    {"id", "Sedang mengunduh, silakan menunggu.", "Unduhan gagal, coba lagi nanti.",
     "Tidak ada internet, ayo minta tolong ayah atau ibumu.", "Kapasitas data tidak cukup"},
    {"th", "กำลังดาวน์โหลด กรุณารอสักครู่", "การดาวน์โหลดล้มเหลว กรุณาลองอีกครั้งในภายหลัง",
     "หากไม่มีอินเทอร์เน็ต ให้แจ้งผู้ปกครองเพื่อช่วยเหลือ", "พื้นที่ในการจัดเก็บไม่เพียงพอ!"},
    {"vi", "Đang tải về, vui lòng đợi.", "Tải về không thành công, vui lòng thử lại sau.",
     "Không có internet, hãy nhờ bố hoặc mẹ em giúp.", "Không có đủ bộ nhớ!"},
    {"de", "Wird heruntergeladen, bitte warten.", "Download fehlgeschlagen, bitte versuche es später noch einmal.",
     "Kein Internet, bitte frag deinen Vater oder deine Mutter um Hilfe.", "Nicht genügend Speicherplatz vorhanden!"},
    {"tr", "İndiriliyor, lütfen bekleyin.", "İndirme başarısız, lütfen daha sonra tekrar deneyin.",
     "İnternet yok, lütfen babanızdan veya annenizden yardım isteyin.", "Mevcut depolama alanı yetersiz!"},
    {"it", "Scaricamento in corso, attendere prego.", "Download fallito, riprova più tarti.",
     "Connessione assente, chiedi aiuto a tuo papà o a tua mamma.", "Spazio disponibile insufficiente!"},
    {"pl", "Pobieranie trwa. Poczekaj proszę.", "Pobieranie się nie powiodło. Spróbuj ponownie później.",
     "Brak Internetu, poproś o pomoc mamę lub tatę.", "Niewystarczająca ilość pamięci!"},
    {"ms", "Sedang memuat turun, sila tunggu.", "Muat turun gagal, sila cuba lagi kemudian.",
     "Anda tidak disambungkan ke Internet, sila minta bantuan Ayah atau Ibu.", "Ruang storan tidak mencukupi!"},
    {"en", "Downloading, please wait.", "Download failed, please try again later.",
     "No internet, please ask your dad or mom for help.", "Insufficient storage available!"},
};

// Takes one message out of each row: with &Tip::unEnough the result maps "pt" to "Sem espaço de
// armazenamento!".
SubAppDownloadTips::Texts ReadColumn(const char* const Tip::*column) {
  SubAppDownloadTips::Texts texts;
  for (const Tip& tip : kTips) texts[tip.language] = tip.*column;
  return texts;
}

}  // namespace

// kTips is a compile-time constant and so is ready here, but static initialisers in other source
// files can't count on these three maps being filled yet.
const SubAppDownloadTips::Texts SubAppDownloadTips::downloadFailTips = ReadColumn(&Tip::downloadFail);
const SubAppDownloadTips::Texts SubAppDownloadTips::noNetTips = ReadColumn(&Tip::noNet);
const SubAppDownloadTips::Texts SubAppDownloadTips::unEnoughTips = ReadColumn(&Tip::unEnough);

SubAppDownloadTips::SubAppDownloadTips() : downloadingTips(ReadColumn(&Tip::downloading)) {}

AudioNeighbour& AudioNeighbour::Get() {
  static AudioNeighbour neighbour;
  return neighbour;
}

// The hook is asked on each call, so a changed language counts from the next tip on.
static std::string GetLanguage() {
  const auto& getLanguage = AudioNeighbour::Get().getLanguage;
  return getLanguage ? getLanguage() : App::Info::Lang;
}

// "downloading-" and "fr" give "Assets/GameEngine/Framework/Audio/Voice/downloading-fr.mp3".
std::string SubAppDownloadTips::GetAudioPath(const std::string& audioFlag, const std::string& lang) {
  return AudioPrefix + audioFlag + (lang.empty() ? GetLanguage() : lang) + ".mp3";
}

std::string SubAppDownloadTips::GetLocalizedMessage(const Texts& tipsTable, const std::string& lang) {
  std::string code = lang.empty() ? GetLanguage() : lang;
  // Only the selected language is mapped: "zh-Hant" then finds the "zht" texts, while the same
  // code passed in as lang has no row and gets English.
  if (lang.empty() && (code == "zh-hant" || code == "zh-Hant")) code = "zht";
  const auto found = tipsTable.find(code);
  return found == tipsTable.end() ? tipsTable.at("en") : found->second;
}

void SubAppDownloadTips::PlayTipSound(const std::string& key) {
  const auto play = AudioNeighbour::Get().play;
  if (!play || IsSoundPlaying(key) || IsSoundLock(key)) return;
  // The weak reference lets the object go away while a sound plays. If it still exists, the entry
  // is removed without a stop, and the key can be played again.
  const auto player = play(key, [self = rt::WeakRef(this), key] {
    if (const auto tips = self.Lock()) tips->StopTipSound(key, false);
  });
  if (player) SoundHandles[key] = player;
}

void SubAppDownloadTips::StopTipSound(const std::string& key, bool isStop) {
  const auto found = SoundHandles.find(key);
  if (found == SoundHandles.end()) return;
  const auto player = found->second;
  // Erased before the stop, so that an end callback fired by it finds nothing; the local copy
  // still holds the player.
  SoundHandles.erase(key);
  if (isStop) AudioNeighbour::Get().stop(player);
}

void SubAppDownloadTips::StopTipAllSound() {
  // Emptied before the loop, since an end callback during a stop erases from SoundHandles, which
  // must not be the map being walked.
  const Players players = std::exchange(SoundHandles, {});
  for (const auto& [key, player] : players) {
    if (player) AudioNeighbour::Get().stop(player);
  }
}

// Drops the players without stopping them; for silence, StopTipAllSound has to come first, while
// they are still known.
void SubAppDownloadTips::Dispose() {
  SoundHandles.clear();
  SoundLocks.clear();
  SoundHandle = nullptr;
}

}  // namespace Kestrum::Modules::SubAppSys
