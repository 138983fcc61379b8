GameBase = {}
function GameBase.Start(module)
  note('start', module)
  require('MainGame.' .. module .. '.LuaScripts.ModuleInit')
end
function GameBase.OnSceneLoaded(scene)
  note('scene', scene.name)
  if scene.name ~= '__Empty__' then game.enter() end
end
function GameBase.Dispose() print('played ' .. table.concat(seen, ', ')) end
