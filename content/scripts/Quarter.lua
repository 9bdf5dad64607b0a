-- An interactive demo that rebuilds a village, beginning with the house that is nearest to the click. The next click
-- brings the old houses back.
return function(map)
    local quarter = map.land.transform:Find("Quarter")
    local houses, work, isNew = quarter:Find("Houses"), quarter:GetComponent(Engine.Animator), false

    local function nearest(point)
        local found, least = 0, math.huge
        for i = 0, houses.childCount - 1 do
            local at = houses:GetChild(i).position
            local away = (at.x - point.x) ^ 2 + (at.z - point.z) ^ 2
            if away < least then found, least = i, away end
        end
        return found
    end

    map:tool("RENEWAL", { view = { 106, 166, 3.4 },
        click = function(point)
            isNew = not isNew
            work:Play("Place", 0, (nearest(point) + 0.5) / houses.childCount)
            work:Play(isNew and "New" or "Old", 1, 0)
        end,
        choose = function(isChosen)
            quarter.sceneObject:SetActive(true)
            if isChosen or not isNew then return end
            isNew = false
            work:Play("Old", 1, 0)
        end })
end
