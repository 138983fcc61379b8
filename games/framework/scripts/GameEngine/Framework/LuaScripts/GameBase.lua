-- Leads a game from its start to its end. The game is what its first script returns,
-- MainGame/ID/LuaScripts/ModuleInit.lua: a table with these functions, where it needs them.
--
--   begin()    the first scene is there, and the child may play
--   back()     the phone's back key; without it the game is left
--   leave()    the game ends
GameBase = {}
local host = Kestrum.App.SubManager.Instance
local game
local isLoaded = false

local function call(name)
  if game and game[name] then game[name]() end
end

function GameBase.Start(id)
  game = require('MainGame.' .. id .. '.LuaScripts.ModuleInit')
end

function GameBase.OnSceneLoaded(scene)
  -- An exit brings the empty scene, which may be the first one.
  if isLoaded or scene.name == '__Empty__' then return end
  isLoaded = true
  host:setStartGameCallback(function() call('begin') end)
  host:noticeStartGame()
end

function GameBase.OnKeypadTapped()
  if game and game.back then game.back() else host:clickSceneBack() end
end

function GameBase.Dispose()
  call('leave')
  game = nil
end
