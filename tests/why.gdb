# Shows how an evaluation comes to its result: its stages, which bodies are placed in each of them and by which
# strategy, which bodies move, and which constraints are in conflict.
#
#   gdb -batch -x tests/why.gdb --args build/test/examples/room
#
# ARCHITECTURE.md explains how to read it.
set breakpoint pending on
set pagination off
start
python
import math
import re

STAGES = ["HXL3_evaluation::run", "HXL3_evaluation::find_changes", "HXL3_place_changed", "HXL3_evaluation::place_all",
          "HXL3_join_new_parts", "HXL3_place_by_new_plan", "HXL3_place_determined_bodies",
          "HXL3_place_underdetermined_bodies", "HXL3_place_bodies_with_variables", "HXL3_place_simultaneously",
          "HXL3_make_motion_sparse", "HXL3_contradictions::search", "HXL3_contradictions::find_reasons",
          "HXL3_evaluation::judge", "HXL3_evaluation::report", "HXL3_drag_session::take_step"]
PLACING = ["HXL3_place_body", "HXL3_place_as_one", "HXL3_place_group", "HXL3_correct_nearby",
           "HXL3_shift_across", "HXL3_search_joint_place"]
RESULTS = {"HXL3_placed::there": "placed", "HXL3_placed::loose": "can still move, not placed yet",
           "HXL3_placed::lost": "no solution", "HXL3_placed::stuck": "local minimum",
           "true": "placed", "false": "no solution"}
pending = None  # the placement that is going on
strategy = ""  # by which it has ended
open_line = False  # waits for the result


def argument(name):  # of the function that begins: its local variables aren't initialised yet
    frame = gdb.selected_frame()
    block = frame.block()
    while not block.function:
        block = block.superblock
    is_its = any(symbol.is_argument and symbol.name == name for symbol in block)
    return frame.read_var(name) if is_its else None


def items(sequence):  # of a vector or a span
    if sequence.type.strip_typedefs().name.startswith("std::span"):
        first, count = sequence["_M_ptr"], sequence["_M_extent"]["_M_extent_value"]
    else:
        first = sequence["_M_impl"]["_M_start"]
        count = sequence["_M_impl"]["_M_finish"] - first
    return [first[i] for i in range(int(count))]


def name_of(constraint):
    v = constraint.dereference()
    v = v.cast(v.dynamic_type)
    if v.type.name == "HXL3_r_node":
        g_node = gdb.lookup_type("HXL3_g_node").pointer()
        return f"RADIUS {v['radius_link_']['list_']['owner_'].cast(g_node)['number']}"
    if v.type.name == "HXL3_e_node":
        return f"EQUATION {v['number']}"
    ends = [v["ends_"]["_M_elems"][i] for i in range(2)]
    kind = str(v["type_"].cast(gdb.lookup_type("HXL3_d_type"))).removeprefix("HXL3_")
    text = f"{kind} {ends[0]['number']}-{ends[1]['number']}"
    bodies = [end["containing_set"] or end for end in ends]
    return text if bodies == ends else text + f" (bodies {bodies[0]['number']} and {bodies[1]['number']})"


def function_of(frame):
    return re.sub(r"<.*|\(.*", "", frame.name())


def callers():  # only stages and placements; a function and its overload count as one
    frame, last = gdb.selected_frame().older(), None
    while frame and frame.name():
        name = function_of(frame)
        if name != last and (name in STAGES or name in PLACING):
            yield name
            last = name
        frame = frame.older()


def show(text, depth, is_open=False):
    global open_line
    if open_line:
        print()
    print("  " * depth + text, end="" if is_open else "\n", flush=True)
    open_line = is_open


# --- Motions ---

UNMOVED = [0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1]  # a translation, and the rows of a rotation


def motion_of(body):  # since the evaluation has begun
    to_geometry = gdb.lookup_type("HXL3_geometry").pointer().pointer()  # through the std::unique_ptr
    change = body["geometry"].address.cast(to_geometry).dereference().dereference()["change_"]
    if not change["is_changed_"]["_M_elems"][1]:
        return UNMOVED
    motion = change["first_copy_"]["motion"]
    rows = [motion["translation"]] + [motion["rotation"]["row"][i] for i in range(3)]
    return [float(row[axis]) for row in rows for axis in "xyz"]


def rotations(before):  # of bodies, since they had these motions
    found = []
    for body, motion in before.items():
        cosine = (sum(a * b for a, b in zip(motion[3:], motion_of(body)[3:])) - 1) / 2
        degrees = round(math.degrees(math.acos(max(-1, min(1, cosine)))))
        found += [f"{body['number']} by {degrees} degrees"] if degrees else []
    return found


def rotated(found):
    return ", rotated " + ", ".join(found) if found else ""


# --- Events ---

def steps_of(plan):  # of a construction plan
    bodies = items(plan["bodies_"])
    found = []
    for step in items(plan["steps_"]):
        own = bodies[int(step["bodies"]["first"]):int(step["bodies"]["end"])]
        numbers = " ".join(str(body["number"]) for body in own if body)
        if numbers:  # else the step was erased
            found.append(f"{numbers} ({str(step['kind']).split('::')[-1]})")
    most_shown = 10
    return ", ".join(found[:most_shown]) + f" and {len(found) - most_shown} more steps" * (len(found) > most_shown)


class Stage(gdb.Breakpoint):
    def stop(self):
        names = list(callers())
        if self.location == "HXL3_evaluation::judge":
            show("construction plan: " + (steps_of(argument("this")["plan_"]) or "none"), len(names))
        if names[:1] != [self.location]:
            show(self.location, len(names))
        return False


# Stops where a placement returns to its caller, which may be inlined: gdb.FinishBreakpoint doesn't stop there.
class Return(gdb.Breakpoint):
    def stop(self):
        global open_line, pending
        if not pending or pending.stack != gdb.parse_and_eval("$rsp"):
            return False
        result = pending.result()
        if open_line:
            print(f": {result}")
            open_line = False
        else:
            show(result, pending.depth + 1)
        pending = None
        return False


class Placement:
    returns = {}  # by address

    def __init__(self, depth, bodies):
        self.depth, self.before = depth, {body: motion_of(body) for body in bodies}
        self.type = gdb.selected_frame().function().type.target().strip_typedefs()
        caller = gdb.selected_frame().older()
        self.stack = caller.read_register("rsp")
        if caller.pc() not in self.returns:
            self.returns[caller.pc()] = Return(f"*{caller.pc()}", internal=True)

    def result(self):
        value = gdb.parse_and_eval("$rax")
        if self.type.code == gdb.TYPE_CODE_STRUCT:  # a std::optional
            is_placed = value.cast(self.type.pointer())["_M_payload"]["_M_engaged"]
        else:
            is_placed = gdb.Value(int(value) & 0xff).cast(self.type)
        return RESULTS[str(is_placed)] + f" ({strategy})" * bool(strategy) + rotated(rotations(self.before))


class Placing(gdb.Breakpoint):
    def stop(self):
        global pending, strategy
        body, linked, problem, unsatisfied = map(argument, ["body", "linked", "problem", "unsatisfied"])
        names = list(callers())
        # Some searches only find out whether there is a solution, and put the bodies back.
        if set(names) & set(PLACING) or (problem and problem["is_any_enough"]):
            return False
        bodies = []
        if unsatisfied:
            what = "for " + ", ".join(name_of(d) for d in items(unsatisfied))
        else:
            linked = problem["linked"] if problem else linked
            bodies = [body.address] if body else items(linked["bodies"] if linked else argument("bodies"))
            what = " ".join(str(each["number"]) for each in bodies)
        show(f"{self.location} {what}", len(names), is_open=True)
        strategy = ""
        pending = Placement(len(names), bodies)
        return False


class Report(gdb.Breakpoint):  # of the place of a node
    moved, rotated = [], []

    def stop(self):
        node = argument("this")
        is_body = not node["containing_set"] and list(callers()) == ["HXL3_evaluation::report"]  # not in a drag
        if is_body and max(abs(a - b) for a, b in zip(motion_of(node), UNMOVED)) > 1e-8:
            self.moved.append(str(node["number"]))
            self.rotated.extend(rotations({node: UNMOVED}))
        return False


class ReportEnd(gdb.Breakpoint):
    def stop(self):
        if Report.moved:
            show("moved " + " ".join(Report.moved) + rotated(Report.rotated), 1)
        Report.moved.clear()
        Report.rotated.clear()
        return False


class DragStep(gdb.Breakpoint):  # its end
    def stop(self):
        gap = float(argument("gap"))
        if gap > 1e-6 and function_of(gdb.selected_frame().older()) == "HXL3_drag_session::go_to_target":
            show(f"{gap:.3g} away from the hand", len(list(callers())))
        return False


class Strategy(gdb.Breakpoint):
    def stop(self):
        global strategy
        names = list(callers())
        count = sum(name in PLACING for name in names)
        if count == 1:
            strategy = argument("name").string()
        elif count == 0:
            result = "no solution"
            if argument("is_solved"):
                result = "solved"
            elif names[:1] == ["HXL3_evaluation::run"]:
                result = "the whole model is placed anew"
            elif "HXL3_drag_session::take_step" in names:
                result = "more bodies have to move"
            show(f"{result} ({argument('name').string()})", len(names))
        return False


class Conflict(gdb.Breakpoint):
    def stop(self):
        names = list(callers())
        depth = len(names)
        # Outside of a placement, the proof has a line of its own.
        proof = f" ({strategy})" * any(name in PLACING for name in names)
        show(f"in conflict{proof}:", depth)
        for each in items(argument("conflict")["constraints"]):
            show(name_of(each) + " (set aside)" * (each == argument("culprit").address), depth + 1)
        return False


for each in STAGES:
    Stage(each, internal=True)
for each in PLACING:
    Placing(each, internal=True)
Report("HXL3_g_node::output_to_application", internal=True)
ReportEnd("HXL3_idimension_system::output_statistics", internal=True)
DragStep("HXL3_drag_trail::end_step", internal=True)
Strategy("HXL3_note_strategy", internal=True)
Conflict("HXL3_contradictions::resolve", internal=True)
end
continue
