-- What is heard at the table. Each kind has its channel of the mixer, so that a player can turn them down one by one.
local audio, archives = Norq.Framework.Audio, Norq.Framework.Archives

local function clip(name) return archives:Get(archives:Load("sounds/" .. name), Engine.Object) end

return function()
    audio:Initialize("sounds/Mixer")
    local effects, interface = audio:GetAudioMixerGroup("Effects"), audio:GetAudioMixerGroup("Interface")
    local step, click = clip("Step"), clip("Click")
    audio:Play(audio:Create(audio:GetAudioMixerGroup("Music")), "sounds/Music", true, 4, 0.5)
    return {
        step = function() audio:PlayOneShot(effects, step, 0.12) end,
        click = function() audio:PlayOneShot(interface, click, 0.6) end,
    }
end
