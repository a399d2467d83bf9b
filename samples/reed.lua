-- The reed sways until a gust comes, nods for two seconds, and sways again. Its graph follows "windy".

machine:AddState( "calm", { enter = "Calm" } )
machine:AddState( "windy", { enter = "Windy", execute = "Wait" } )
machine:ChangeState( "calm" )

function Calm()
    database:SetInt( "windy", 0 )
end

function Windy()
    database:SetInt( "windy", 1 )
end

function Wait( self, state )
    if state:GetDuration() >= 2 then
        machine:ChangeState( "calm" )
    end
end

function AnimationMarkerReached( self, event )
    if event:GetMarkerName() == "gust" then
        machine:ChangeState( "windy" )
    end
end
