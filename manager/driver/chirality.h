#pragma once

struct HXL3_node_lists;

// Notes anew in which of its mirror solutions each geometry is, after some were placed together with others.
void HXL3_note_mirror_solutions(const HXL3_node_lists& lists);
