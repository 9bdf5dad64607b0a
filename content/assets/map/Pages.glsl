// Samples the ground's virtual texture, whose pages are stored in an atlas.
// _VTTable has a texel for each cell of the ground:
//   x and y: column and row of the cell's page in the atlas
//   z: level of the page. A page of level n covers 2^n cells in each direction.
uniform sampler2D _VTTable, _VTColor, _VTNormal;
uniform vec4 _VTParams;         // world units per cell in x and z; number of cells
uniform vec4 _VTPage;           // size in texels of a page, of its border and of its content; 1 / size of the atlas

vec2 pageAt(vec2 ground) {
    vec2 cell = ground / _VTParams.xy;
    ivec3 page = ivec3(texelFetch(_VTTable, ivec2(cell), 0).xyz * 255.0 + 0.5);
    // The page's size is calculated by a bit shift, which is exact. With exp2, points on the line between two pages
    // would sometimes get the colour of the page's opposite edge.
    return (vec2(page.xy) * _VTPage.x + _VTPage.y + fract(cell / float(1 << page.z)) * _VTPage.z) * _VTPage.w;
}
