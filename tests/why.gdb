# Tells how an evaluation comes to its result: who is placed together, who turns, and what can't hold together.
#
#   gdb -batch -x tests/why.gdb --args build/test/examples/room
#
# Geometry has the number in which the program has added it. Above each step are the stages that want it, the
# nearest first, and below it which strategy has solved it, and what it has turned. A later step may take that
# back.
set breakpoint pending on
set pagination off
python
import math
import re

PLACING = ["HXL3_place_body", "HXL3_place_as_one", "HXL3_place_group", "HXL3_settle_group", "HXL3_shift_across",
           "HXL3_search_joint_place"]
placed = {}  # by number: the body, and how it is turned at first and since the last step
last_stages = []
is_only_look = False  # whether the bodies of the last search go back wherever they are placed


def argument(name):
    try:
        return gdb.selected_frame().read_var(name)
    except ValueError:
        return None


def items(sequence):  # of a vector or a span
    if sequence.type.strip_typedefs().name.startswith("std::span"):
        first, count = sequence["_M_ptr"], sequence["_M_extent"]["_M_extent_value"]
    else:
        first = sequence["_M_impl"]["_M_start"]
        count = sequence["_M_impl"]["_M_finish"] - first
    return [first[i].dereference() for i in range(int(count))]


def rotation_of(body):
    to_geometry = gdb.lookup_type("HXL3_geometry").pointer().pointer()  # through the std::unique_ptr
    geometry = body["geometry"].address.cast(to_geometry).dereference().dereference()
    rows = geometry["change_"]["first_copy_"]["motion"]["rotation"]["row"]
    return [float(rows[i][axis]) for i in range(3) for axis in "xyz"]


def turns(since):
    told = []
    for number, (body, *rotations) in placed.items():
        cosine = (sum(a * b for a, b in zip(rotations[since], rotation_of(body))) - 1) / 2
        degrees = round(math.degrees(math.acos(max(-1, min(1, cosine)))))
        told += [f"{number} by {degrees} degrees"] if degrees else []
    return ", ".join(told)


def tell_last_step():
    if turned := turns(since=1):
        print("    turned:", turned)
    for number, (body, at_first, _) in placed.items():
        placed[number] = body, at_first, rotation_of(body)


def callers():
    frame = gdb.selected_frame().older()
    while frame and frame.name() and not frame.name().startswith("HXL3_journalled"):
        name = re.sub(r"<.*|\(.*", "", frame.name().replace("(anonymous namespace)::", ""))
        if not re.match("std::|operator|$", name):
            yield name
        frame = frame.older()


def stages():
    return list(dict.fromkeys(callers()))


def tell(step, names):
    global last_stages
    if names != last_stages:
        print(" < ".join(names))
    last_stages = names
    print(" ", *step)


class Placing(gdb.Breakpoint):
    def stop(self):
        global is_only_look
        names = stages()
        if set(names) & set(PLACING):
            return False
        tell_last_step()
        body, linked, problem = argument("body"), argument("linked"), argument("problem")
        is_only_look = bool(problem and problem["is_any_enough"])
        if is_only_look:
            return False
        if problem:
            linked = problem["linked"]
        bodies = [body] if body else items(linked["bodies"] if linked else argument("bodies"))
        for each in bodies:
            placed.setdefault(int(each["number"]), (each, rotation_of(each), rotation_of(each)))
        tell([self.location, *[each["number"] for each in bodies]], names)
        return False


class Strategy(gdb.Breakpoint):
    def stop(self):
        is_part = sum(name in PLACING for name in callers()) > 1
        if not is_part and not is_only_look:
            print("    solved by:" if argument("is_solved") else "    no solution:", argument("name").string())
        return False


class Conflict(gdb.Breakpoint):
    def stop(self):
        tell_last_step()
        tell(["these can't hold together:"], stages())
        for each in items(argument("conflict")["constraints"]):
            what = [each.dynamic_type]
            if each.dynamic_type.name == "HXL3_d_node":
                d = each.cast(each.dynamic_type)
                ends = [d["ends_"]["_M_elems"][i]["number"] for i in range(2)]
                what = [d["type_"].cast(gdb.lookup_type("HXL3_d_type")), "of", *ends]
            print("   ", *what, "(set aside)" if each.address == argument("culprit").address else "")
        return False


class End(gdb.Breakpoint):
    def stop(self):
        if placed:
            tell_last_step()
            print("The application hears of it. Turned in all:", turns(since=0) or "none")
        placed.clear()
        return False


for each in PLACING:
    Placing(each)
Strategy("HXL3_note_strategy")
Conflict("HXL3_contradictions::resolve")
End("HXL3_idimension_system::output_statistics")
end
run
