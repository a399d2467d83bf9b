-- The game writes "speed" into the database. The graph follows "walking", and the name tag shows "steps".

database:SetInt( "steps", database:GetIntOrDefault( "steps", 0 ) ) -- a saved game has some

machine:AddState( "standing", { enter = "Stand", execute = "Watch" } )
machine:AddState( "walking", { enter = "Walk", execute = "Watch" } )
machine:ChangeState( "standing" )

function Stand()
    database:SetInt( "walking", 0 )
end

function Walk()
    database:SetInt( "walking", 1 )
end

function Watch()
    local wanted = database:GetFloatOrDefault( "speed", 0 ) > 0.1 and "walking" or "standing"
    if wanted ~= machine:GetCurrentState() then -- or it would be left and entered again
        machine:ChangeState( wanted )
    end
end

function AnimationMarkerReached()
    database:SetInt( "steps", database:GetIntOrDefault( "steps", 0 ) + 1 )
end
