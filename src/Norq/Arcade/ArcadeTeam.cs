/*
 * Names the sides by which area events pick their units.
 */
namespace Norq;

public enum ArcadeTeam
{
    PLAYER, ENEMY, ALLY, NEUTRAL,
}
