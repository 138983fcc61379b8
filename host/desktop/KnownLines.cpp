#include "host/desktop/KnownLines.h"

#include <algorithm>

namespace host {
namespace {

using rt::LogType;

// The first one that fits counts.
constexpr KnownLine kLines[] = {
    // Every healthy start or installation has these.
    {"[com.kestrum.e3d.debug-console] Failed to load assembly bytes", nullptr, LogType::Log},
    {"融合模式不支持主体子包自动更新", nullptr, LogType::Log},
    {"Can not find launchOptions file", nullptr, LogType::Log},
    {"未找到内置子包", nullptr, LogType::Log},
    {"[SubAppManUtil] 解压标签文件", nullptr, LogType::Log},

    // A game's start and its code.
    {"的程序集！", "the game's code could not be loaded", LogType::Error},
    {"无法找到类型：Hotfix.AppBehaviour", "the entry class must be Hotfix_<id>::AppBehaviour", LogType::Error},
    {"没有对应场景的可执行代码", "InitAppScenes names no class for this scene", LogType::Error},
    {"Load ui root fail", "without it nothing can be touched; PARTS toybox in app_game() brings one", LogType::Error},

    {"[LoadRegion] 无法加载", "a file of saves is damaged"},

    // Assets, texts and tables.
    {"[ComplexData] ", "no colour or curve has this key"},
    {"无效的Key", "the game's content has nothing of the wanted type at this address", LogType::Error},
    {"不支持加载类型", "the asset at this address is of another type"},
    {"调用无效的资源", "this asset is used, but it could not be loaded"},
    {"无效的Addressable路径", "an asset's address is missing"},
    {"加载失败： ", "the scene could not be loaded"},
    {"加载场景:", "the scene could not be loaded"},
    {"表格中不存在主键", "the table has no row with this key", LogType::Warning},
    {"表格列数与类的字段数不相等", "the table has another number of columns than its class has fields", LogType::Error},
    {"资源加载器未设置", "the loader has no resource manager: call SetResourceManager"},

    // Sounds, effects and animations.
    {"当前没有频道映射", "no sound channel of this name was registered (docs/scripting.md)"},
    {"音频加载失败", "the sound could not be loaded"},
    {"播放音频资源失败", "there is no sound at this address"},
    {"音频片段为空", "the sound is missing and is left out"},
    {"特效加载失败", "the effect could not be loaded"},
    {"加载特效失败", "the effect could not be loaded"},
    {"无法找到挂载节点", "the object has no child at this path for the effect"},
    {"找不到该动画", "there is no animation of this name"},
    {"动画数据找不到", "there is no animation of this name"},
    {"找不到动画层", "the animator has no layer of this name"},

    {"errorMainGame.", "the script of this component must return one table, its class"},

    // Touches.
    {"相机为空！", "the drag has no camera and takes the main one"},
    {"物体未挂“BoxCollider”组件", "the object needs a BoxCollider"},
    {"SafeAreaContainer仅支持", "it needs a CanvasScaler in the mode ScaleWithScreenSize, matched by width or height"},

    // Scripts without code.
    {":逻辑单元为空", "the container has no logic unit"},
    {"变量名为空", "the variable's name is missing"},
    {"黑板", "the blackboard, or its variable, is missing or of another kind"},
    {"无法满足可写的要求", "the variable cannot be written"},
    {"不支持的变量类型", "variables of this type do not fit here"},
    {"类型不合法", "a value of this type does not fit here"},
    {"变量只支持", "variables of this type do not fit here"},
    {"变量类型只支持", "variables of this type do not fit here"},
    {"仅支持Vector2/3/4", "only vectors fit here"},
    {"只支持Vector2/3/4", "only vectors fit here"},
    {"有效的Renderer组件", "the variable holds no renderer"},
    {"不是受支持的类型", "variables of this type do not fit here"},
    {"尚未初始化", "something here is missing or of another type"},
    {"无法找到可运行的逻辑单元", "there is no unit to run"},
    {"的状态", "the state machine has no state of this name or id"},
    {"不匹配的Data类型", "the listener expects data of another type"},

    // Toys of the simulated world.
    {"无法找到entiyId为", "no entity provider of the world knows this entityId"},
    {"不在注册表内", "no entity provider of the world knows this entityId"},
    {"不包含SWEntity组件", "the template of this toy has no SWEntity"},
    {"的craft workflow", "the toy has no crafting workflow of this name"},
    {"没有EntitySpawningController", "the toy has no EntitySpawningGroupConf"},
    {"不包含EntitySpawningConf", "the toy has no EntitySpawningGroupConf"},
    {"没有配置Presenter", "a matter container of the toy has no presenter"},
    {"没有设置ResultPresenter", "the crafting workflow has no result presenter"},
    {"没有外观配置数据", "this matter has no appearance"},
    {"的Matter", "there is no matter of this id"},
    {"matterId未填写", "an entry of the recipe has no matterId"},
    {"Slot数量不足以进行合成", "the recipe asks for more slots than the toy has"},
    {"配方中有空的条目", "the recipe has an empty entry"},
    {"属性名为空", "the property's name is missing"},
    {"的propertyName为空", "the property's name is missing"},
    {"无法找到对应的property", "the toy has no property of this name and type"},
    {"】属性", "the toy has no property of this name and type"},
    {"的int属性", "the toy has no property of this name and type"},
    {".timerName为空", "the timer's name is missing"},
    {"无法找到名为:", "the toy has no timer of this name"},
    {"的logicUnit为空", "the action names no logic unit"},
    {"中的name为空", "the message's name is missing"},
    {"动作循环触发", "the toy's actions set each other off without an end, and were stopped"},
    {"组合条件中缺少子条件", "a combined condition has an empty part"},
    {"不支持的EntityStateName", "there is no state of this name"},
    {"的Slot", "the toy has no slot of this number"},
    {"Slot配置", "the toy that should hold another one has no SlotGroupConf"},
    {"无法找到SlotGroupConf", "the toy has no SlotGroupConf"},
    {"放入slot", "the toy did not get into its slot"},
    {"未设置OnTriggerEnterIOConf.triggerCollider", "the slot has no triggerCollider"},
    {"不支持的碰撞体类型", "colliders of this type do not fit here"},
    {"没有对DragPositionCalculator进行配置",
     "neither the toy nor its stage says how it is dragged (DragPositionCalculator)"},
    {"HoldMode设置为RedirectToDrag", "holding starts a drag, but the toy has no moveConf for one"},
    {"设定为TapOnly", "the toy can only be tapped, but has no tapConf"},
    {"设定为Movable", "the toy can be moved, but has no moveConf"},
    {"的EntityTouchConf未配置", "the toy has no EntityTouchConf with a moveConf for dragging"},
    {"无法找到EntityTouchConf", "the toy has no EntityTouchConf"},
    {"通过 stageName", "there is no stage of this name"},
    {"但其EntityId为空", "the toy is to be saved, but has no _entityId"},
    {"无法将开启了数据保存的Entity", "a toy that is saved cannot lie in one that is not"},
    {"dataBagId为空", "the dataBagId is missing"},

    {"非谷歌渠道", "adverts in scenes are shown only by the app of one store"},

    {"找不到名为", "there is nothing of this name"},
};

}  // namespace

const KnownLine* FindKnownLine(std::string_view text) {
  const auto found =
      std::ranges::find_if(kLines, [&](const KnownLine& line) { return text.find(line.part) != text.npos; });
  return found == std::end(kLines) ? nullptr : found;
}

}  // namespace host
