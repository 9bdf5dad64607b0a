/*
 * Holds the GLSL for TableScene's three passes. Each text contains both stages, which the symbol
 * VERTEX tells apart. PIECES serves two passes: with SHADOW it only projects the pieces into the
 * sun's view to record depth, and without it, it lights them by comparing against that depth.
 * PICTURE then turns the resulting linear light into screen colours.
 */
namespace Norq.Client;

/// <summary>
/// Light is computed in linear values: PIECES raises the paint to the power 2.2, and PICTURE ends
/// with the inverse, 1 / 2.2. PICTURE needs no vertex buffer, because vertices 0, 1 and 2 get the
/// uv (0, 0), (2, 0) and (0, 2), a triangle that covers the whole screen. In a corner, its
/// darkening leaves 1 - 0.9 * 0.5 = 0.55 of the light.
/// </summary>
static class TableShaders
{
    /// <summary>
    /// The w of place is the turn about the vertical axis, and the w of size is the surface number.
    /// Normals are divided by the size, so that they stay perpendicular on stretched pieces.
    /// Sunlight averages four depth comparisons from a point moved slightly off the surface, which
    /// prevents self-shadowing; outside the shadow map, everything is lit. A plank is 1.7 wide, and
    /// gap is based on the distance to its nearest edge: 0 at z = 0, 0.85 at z = 0.85. The rims'
    /// phase grows with both reach and time, so they move inwards at about 1.2 / 7 = 0.17.
    /// </summary>
    public const string PIECES = """
        layout(std140) uniform Table { mat4 view; mat4 sunView; vec4 eye; vec4 sun; };

        // The coast, as in TableScene.
        float coast(float angle) { return 1.0 + 0.11 * sin(2.0 * angle + 1.0) + 0.07 * sin(3.0 * angle + 2.1) + 0.035 * sin(7.0 * angle); }

        #ifdef VERTEX
        layout(location = 0) in vec3 corner;
        layout(location = 1) in vec3 cornerNormal;
        layout(location = 2) in vec4 place;
        layout(location = 3) in vec4 size;
        layout(location = 4) in vec4 paint;
        out vec3 at; out vec3 normal; out vec3 colour; flat out int surface;
        void main() {
            float c = cos(place.w), s = sin(place.w);
            mat3 turn = mat3(c, 0, -s, 0, 1, 0, s, 0, c);
            at = turn * (corner * size.xyz) + place.xyz;
            normal = turn * (cornerNormal / size.xyz);
            colour = pow(paint.rgb, vec3(2.2));
            surface = int(size.w);
        #ifdef SHADOW
            gl_Position = sunView * vec4(at, 1);
        #else
            gl_Position = view * vec4(at, 1);
        #endif
        }
        #elif defined(SHADOW)
        void main() { }
        #else
        in vec3 at; in vec3 normal; in vec3 colour; flat in int surface;
        uniform sampler2DShadow shadows;
        out vec4 light;

        float hash(vec2 p) { return fract(sin(dot(p, vec2(41.3, 289.1))) * 43758.5453); }
        float noise(vec2 p) {
            vec2 i = floor(p), f = fract(p);
            f = f * f * (3.0 - 2.0 * f);
            return mix(mix(hash(i), hash(i + vec2(1, 0)), f.x), mix(hash(i + vec2(0, 1)), hash(i + vec2(1, 1)), f.x), f.y);
        }

        float sunlight(vec3 n) {
            vec3 p = (sunView * vec4(at + n * 0.05, 1)).xyz * 0.5 + 0.5;
            if (abs(p.x - 0.5) > 0.5 || abs(p.y - 0.5) > 0.5) return 1.0;
            p.z -= 0.0008;
            return 0.25 * (texture(shadows, p + vec3(-0.0012, -0.0004, 0)) + texture(shadows, p + vec3(0.0004, -0.0012, 0))
                + texture(shadows, p + vec3(0.0012, 0.0004, 0)) + texture(shadows, p + vec3(-0.0004, 0.0012, 0)));
        }

        void main() {
            vec3 n = normalize(normal), paint = colour;
            vec3 toEye = normalize(eye.xyz - at);
            float shine = 0.0, sharp = 40.0;
            if (surface == 1) {                               // planks of the table
                float plank = floor(at.z / 1.7);
                float grain = noise(vec2(at.x * 0.5 + plank * 13.0, at.z * 9.0)) * 0.6 + noise(vec2(at.x * 1.5, at.z * 40.0)) * 0.4;
                float gap = smoothstep(0.0, 0.035, abs(fract(at.z / 1.7) - 0.5) * -1.7 + 0.85);
                paint *= (0.72 + 0.35 * grain) * (0.85 + 0.3 * hash(vec2(plank, 3.0))) * mix(0.35, 1.0, gap);
                shine = 0.10;
            } else if (surface == 2) {                        // water, with rims that run towards the coast
                float reach = length(at.xz) - 4.75 * coast(atan(at.x, at.z));
                float rim = smoothstep(0.55, 1.0, sin(reach * 7.0 + eye.w * 1.2 + noise(at.xz * 1.4) * 2.0)) * smoothstep(1.5, 0.0, reach);
                paint = mix(paint, vec3(0.28, 0.50, 0.52), smoothstep(1.3, 0.0, reach) * 0.55 + rim * 0.5);
                n = normalize(n + vec3(noise(at.xz * 3.0 + eye.w * 0.4) - 0.5, 0, noise(at.xz * 3.0 - eye.w * 0.3 + 7.0) - 0.5) * 0.16);
                shine = 0.55;
            } else if (surface == 3) {                        // felt
                paint *= 0.88 + 0.24 * noise(at.xz * 26.0) * noise(at.xz * 5.0 + 3.0) + 0.06 * noise(at.xz * 1.5);
            } else if (surface == 4) {                        // tin
                shine = 0.35; sharp = 30.0;
            } else if (surface == 5) {                        // a lit lamp
                light = vec4(paint * 6.0, 1);
                return;
            }
            float open = sunlight(n), facing = max(dot(n, sun.xyz), 0.0);
            vec3 warm = vec3(1.0, 0.74, 0.48) * 2.1, cool = vec3(0.30, 0.40, 0.56), low = vec3(0.30, 0.22, 0.17);
            vec3 result = paint * (warm * facing * open + mix(low, cool, n.y * 0.5 + 0.5) * 0.85);
            result += warm * open * shine * pow(max(dot(n, normalize(sun.xyz + toEye)), 0.0), sharp);
            light = vec4(mix(vec3(0.012, 0.022, 0.032), result, smoothstep(20.0, 6.5, length(at.xz))), 1);
        }
        #endif
        """;

    // From light to the screen: a soft shoulder for what is bright, darker corners, the screen's own curve.
    public const string PICTURE = """
        #ifdef VERTEX
        out vec2 uv;
        void main() { uv = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2); gl_Position = vec4(uv * 2.0 - 1.0, 0, 1); }
        #else
        in vec2 uv;
        uniform sampler2D scene;
        out vec4 colour;
        void main() {
            vec3 c = texture(scene, uv).rgb * (1.0 - 0.9 * dot(uv - 0.5, uv - 0.5));
            c = c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14);
            colour = vec4(pow(c, vec3(1.0 / 2.2)), 1);
        }
        #endif
        """;
}
