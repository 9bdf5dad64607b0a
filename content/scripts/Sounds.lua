-- Plays the game's music and sound effects.
local audio = Norq.Framework.Audio
local load = require("Load")

return function()
    audio:Initialize("sounds/Mixer")
    local effects, interface = audio:GetAudioMixerGroup("Effects"), audio:GetAudioMixerGroup("Interface")
    local step, click, bell = load("sounds/Step"), load("sounds/Click"), load("sounds/Bell")
    local drums
    audio:Play(audio:Create(audio:GetAudioMixerGroup("Music")), "sounds/Music", true, 4, 0.5)

    return {
        step = function() audio:PlayOneShot(effects, step, 0.12) end,
        bell = function() audio:PlayOneShot(effects, bell, 0.5) end,
        click = function() audio:PlayOneShot(interface, click, 0.6) end,

        -- Plays low drums during a fight, with softer music.
        fight = function(isOn)
            if isOn == (drums ~= nil) then return end
            if isOn then
                drums = audio:Create(effects)
                audio:Play(drums, "sounds/Drums", true, 2, 0.6)
            else
                audio:Remove(drums, 3)
                drums = nil
            end
            audio:TransitionToSnapshot(isOn and "Battle" or "Calm", 2)
        end,

        -- `value` is a slider's value from 0 to 1. The mixer expects decibels.
        volume = function(channel, value)
            audio:SetFloatParam(channel .. "Volume", value < 0.01 and -80 or 20 * math.log(value, 10))
        end,
    }
end
