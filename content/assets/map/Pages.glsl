// Where the ground's paint lies in the atlas. A cell of the table holds the column, the row and the level of the page
// that covers it.
uniform sampler2D _VTTable, _VTColor, _VTNormal;
uniform vec4 _VTParams;         // world units a cell in x and z; cells
uniform vec4 _VTPage;           // texels a page, of its border and of its content; one over the atlas

vec2 pageAt(vec2 ground) {
    vec2 cell = ground / _VTParams.xy;
    ivec3 page = ivec3(texelFetch(_VTTable, ivec2(cell), 0).xyz * 255.0 + 0.5);
    // Exact, with no exp2: on the line between two pages it would now and then take the paint of the page's other end.
    return (vec2(page.xy) * _VTPage.x + _VTPage.y + fract(cell / float(1 << page.z)) * _VTPage.z) * _VTPage.w;
}
