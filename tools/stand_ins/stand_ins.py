#!/usr/bin/env python3
"""Closes the gap between what HXL3 calls and what is built so far.

Finds the functions of ours that compiled files call and none defines, and compiles a stand-in for each, which
does nothing and answers zero. The stand-ins are C++ definitions made from the declarations in the headers, so
the compiler itself sees to results of every size, virtual tables and thunks. A record beside the object file
lists them.
"""
import argparse
import json
import pathlib
import re
import subprocess
import sys

FOREIGN = re.compile(r"([\w *&-]+ )?(std|testing|benchmark|ceres|Eigen|google|__\w+)::|operator (new|delete)\b"
                     r"|typeinfo for (bool|char|int|unsigned|long|float|double)\b")
TABLE = re.compile(r"(?:vtable|VTT|typeinfo|typeinfo name) for (.+)")
THUNK = re.compile(r".* thunk to (.+)")
CONSTRUCTOR = re.compile(r"(?:.*::)?(\w+)(?:<.*>)?::\1\(")


def run(command, **options):
    return subprocess.run(command, capture_output=True, text=True, **options)


def symbols(nm, files):
    """What the files define, and what they call without defining it."""
    defined, called = set(), set()
    for line in run([nm, *files], check=True).stdout.splitlines():
        if match := re.fullmatch(r"[0-9a-f ]+ ([A-Za-z]) (_Z\S+)", line):
            (called if match[1] in "Uwv" else defined).add(match[2])
    return defined, called - defined


def named(mangled):
    """The symbols of ours by what they belong to: a function with its variants, a class with its tables."""
    mangled = sorted(mangled)
    output = run(["c++filt"], check=True, input="\n".join(mangled)).stdout
    result = {}
    for symbol, name in zip(mangled, output.splitlines()):
        if not FOREIGN.match(name):
            result.setdefault(TABLE.sub(r"class \1", THUNK.sub(r"\1", name)), []).append(symbol)
    return result


def function_parts(name):
    """`a::b(int) const` as `a`, `b`, `(int)` and ` const`."""
    end = name.rindex(")")
    start, depth = end, 1
    while depth:
        start -= 1
        depth += {")": 1, "(": -1}.get(name[start], 0)
    function = re.fullmatch(r"(?:(.+?)::)?(operator\b.+|~?\w+)(\[abi:cxx11\])?", name[:start])
    if not function:
        sys.exit(f"No stand-in can be made for a template: {name}")
    return function[1], function[2], name[start:end + 1], name[end + 1:]


def definition(number, name):
    """One line of C++ that defines a function, a static member or a class's tables."""
    if name.startswith("class "):
        # The compiler emits the tables with the class's first virtual function. The table of a derived class
        # calls them all, so the next round finds those that are missing.
        derived = re.sub(r"\W", "_", f"from {name}")
        return f"struct {derived} : {name[6:]} {{ virtual void last(); }}; void {derived}::last() {{}}"
    if ")" not in name:
        return f"decltype({name}) {name}{{}};"
    scope, own_name, parameters, qualifiers = function_parts(name)
    function = f"{scope}::{own_name}" if scope else own_name
    enter = f'enter_stand_in("{name}");'
    if own_name.startswith("~") or CONSTRUCTOR.match(name):
        return f"{function}{parameters} {{ {enter} }}"
    declared = f"template <class R> R result_{number}(R (*){parameters});"
    if scope:
        declared += f" template <class R> R result_{number}(R ({scope}::*){parameters}{qualifiers});"
    result = f"decltype(result_{number}(&{function}))"
    returned = "" if own_name.startswith("operator ") else result  # a conversion's result is its name
    body = f"{{ {enter} return answer_zero<{result}>(); }}"
    return f"{declared} {returned} {function}{parameters}{qualifiers} {body}"


def refusal(number, name, variants):
    """Of a constructor that can't do nothing, since its bases or members need arguments."""
    body = f'{{ enter_stand_in("{name}"); refuse_stand_in("{name}"); }}'
    functions = {f"void refuse_{number}_{i}()": symbol for i, symbol in enumerate(variants)}
    return " ".join(f'{it} asm("{symbol}"); {it} {body}' for it, symbol in functions.items())


def compile_stand_ins(options, missing, headers, defined):
    """Answers all that was missing, with what the stand-ins call in their turn."""
    source = options.output.with_suffix(".cpp")
    prologue = [f'#include "{header}"' for header in headers] if missing else []
    refusing = set()
    while True:
        listed = sorted(missing)
        lines = [refusal(i, name, missing[name]) if name in refusing else definition(i, name)
                 for i, name in enumerate(listed)]
        source.write_text("\n".join([*prologue, *lines, ""]))
        compilation = run([*options.compiler, "-c", source, "-o", options.output])
        if compilation.returncode:
            lines = re.findall(rf"(?m)^{re.escape(str(source))}:(\d+):\d+: error", compilation.stderr)
            wrong = {listed[int(line) - len(prologue) - 1] for line in lines if int(line) > len(prologue)}
            constructors = set(filter(CONSTRUCTOR.match, wrong - refusing))
            if not constructors:
                sys.exit(f"{compilation.stderr}\nThe headers don't go together, or no stand-in can be made.")
            refusing |= constructors
            continue
        more = named(symbols(options.nm, [options.output])[1] - defined)
        if more.keys() <= missing.keys():
            return missing
        missing = missing | more


def make(options):
    defined, called = symbols(options.nm, options.callers)
    if options.library:
        library = json.loads(options.library.read_text())
        defined.update(library["defined"], library["symbols"])
    missing = named(called - defined)
    headers = [header for folder in options.headers for header in sorted(folder.rglob("*.h"))]

    record = options.output.with_suffix(".json")
    if record.exists():
        last = json.loads(record.read_text())
        is_newer = not missing or record.stat().st_mtime > max(header.stat().st_mtime for header in headers)
        if is_newer and last["called"] == sorted(missing) and defined.isdisjoint(last["symbols"]):
            record.write_text(json.dumps(last | {"defined": sorted(defined)}))
            return
        record.unlink()
    options.output.parent.mkdir(parents=True, exist_ok=True)
    stand_ins = compile_stand_ins(options, missing, headers, defined)
    record.write_text(json.dumps({
        "called": sorted(missing),
        "defined": sorted(defined),
        "symbols": sorted(symbol for variants in stand_ins.values() for symbol in variants),
        "functions": sorted(name for name in stand_ins if not name.startswith("class "))}))


def show(options):
    functions = {name for record in options.records for name in json.loads(record.read_text())["functions"]}
    print(*sorted(functions), f"{len(functions)} unbuilt", sep="\n")


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    commands = parser.add_subparsers(required=True)
    command = commands.add_parser("make", help="compile the stand-ins for some object files")
    command.set_defaults(run=make)
    command.add_argument("--output", type=pathlib.Path, required=True, help="the object file to make")
    command.add_argument("--nm", required=True)
    command.add_argument("--headers", type=pathlib.Path, nargs="+", required=True, help="folders")
    command.add_argument("--callers", nargs="+", required=True, help="files whose calls are to be answered")
    command.add_argument("--library", type=pathlib.Path, help="the record of what they are linked with")
    command.add_argument("--compiler", nargs=argparse.REMAINDER, required=True, help="with its options, last")
    command = commands.add_parser("show", help="list the functions, their count last")
    command.set_defaults(run=show)
    command.add_argument("records", type=pathlib.Path, nargs="+")
    options = parser.parse_args()
    options.run(options)


if __name__ == "__main__":
    main()
