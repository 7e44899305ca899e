#pragma once

class HXL3_d_node;
class HXL3_subdiagram;

// Adds the row that states a dimension between its two ends. (Rows with a third geometry: special_rows.h,
// symmetry_row.h and HXL3_planar_angle_row.)
void HXL3_add_ordinary_row(HXL3_subdiagram& system, HXL3_d_node& d);
