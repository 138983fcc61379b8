-- Leads a game from its start to its end, and on to the modules that it opens. Each of them is what its first script
-- returns, MainGame/ID/LuaScripts/ModuleInit.lua: a table with these functions, where it needs them.
--
--   begin()    its scene is there, and the child may play
--   back()     the phone's back key; without it the game is left
--   leave()    the game ends, or has opened another one
GameBase = {}
local host = Kestrum.App.SubManager.Instance
local modules = Kestrum.Modules.SubAppSys.SubAppInfo
local game
local hasStarted = false

local function call(name)
  if game and game[name] then game[name]() end
end

local function begin() call('begin') end

local function load(module) return require('MainGame.' .. module .. '.LuaScripts.ModuleInit') end

-- Its scene may need what the first script defines.
GameBase.Start = load

function GameBase.OnSceneLoaded(scene)
  -- The opening has asked the host to start.
  if scene.name == 'ScienceOpen' then hasStarted = true return end
  -- An exit brings the empty scene, which may be the first one.
  if modules.CurrentModuleKey == '' or scene.name == '__Empty__' then return end
  local next = load(modules.CurrentModuleKey)
  if next == game then return end
  local last = game
  game = next
  if hasStarted then
    -- The scene's own scripts start first.
    rt.Tweens.DelayedCall(0, begin)
  else
    hasStarted = true
    host:setStartGameCallback(begin)
    host:noticeStartGame()
  end
  -- Last, since its scene is gone: an error there must not keep the next one from beginning.
  if last and last.leave then last.leave() end
end

function GameBase.OnKeypadTapped()
  if game and game.back then game.back() else host:clickSceneBack() end
end

function GameBase.Dispose()
  call('leave')
  game = nil
end

GameBase.OnApplicationQuit = GameBase.Dispose
