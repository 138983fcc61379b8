-- The first script. What it returns is the game, as GameBase.lua of the module "Framework" describes it.
local game = {}

function game.begin()
  Sounds.music('sounds/meadow.wav')
  rt.SceneObject.Find('/Table'):GetLuaTable(nil):deal()
end

return game
