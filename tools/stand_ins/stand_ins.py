#!/usr/bin/env python3
"""Closes the gap between what HXL3 calls and what is built so far.

Finds the functions of ours that compiled files call and none defines, and compiles a stand-in for each, which
does nothing and answers zero. The stand-ins are C++ definitions made from the declarations in the headers, so
the compiler itself sees to results of every size, virtual tables and thunks. Beside the object file stands a
list of them.
"""
import argparse
import json
import pathlib
import re
import subprocess
import sys

FOREIGN = re.compile(r"([\w *&]+ )?(std|testing|benchmark|__\w+)::|operator (new|delete)\b|typeinfo for [a-z ]+\*?$")
TABLES = re.compile(r"(?:vtable|VTT|typeinfo|typeinfo name) for (.+)")
THUNK = re.compile(r".* thunk to (.+)")
CONSTRUCTOR = re.compile(r"(?:.*::)?(\w+)(?:<.*>)?::\1\(")


def symbols(nm, files):
    """What the files define, and what they call without defining it."""
    defined, called = set(), set()
    for line in subprocess.run([nm, *files], check=True, capture_output=True, text=True).stdout.splitlines():
        if match := re.fullmatch(r"[0-9a-f ]+ ([A-Za-z]) (_Z\S+)", line):
            (called if match[1] in "Uwv" else defined).add(match[2])
    return defined, called - defined


def names(nm, mangled):
    """The symbols of ours by what stands behind them: a function with all its variants, a class with its tables."""
    demangle = re.sub("nm$", "c++filt", nm)
    output = subprocess.run([demangle], check=True, capture_output=True, text=True, input="\n".join(mangled)).stdout
    result = {}
    for symbol, name in zip(mangled, output.splitlines()):
        if not FOREIGN.match(name):
            result.setdefault(TABLES.sub(r"class \1", THUNK.sub(r"\1", name)), []).append(symbol)
    return result


def function_parts(name):
    """`a::b(int) const` as `a`, `b`, `(int)` and ` const`."""
    end = name.rindex(")")
    start, depth = end, 1
    while depth:
        start -= 1
        depth += {")": 1, "(": -1}.get(name[start], 0)
    scope, own_name = re.fullmatch(r"(?:(.+?)::)?(operator\b.+|~?\w+)", name[:start].replace("[abi:cxx11]", "")).groups()
    return scope, own_name, name[start:end + 1], name[end + 1:]


def definition(number, name):
    """One line of C++ that defines a function, a class's tables or a static member."""
    if name.startswith("class "):
        # The compiler emits its tables with its first virtual function. A derived class calls them all, so those that
        # are missing show in the next round.
        return f"struct derived_{number} : {name[6:]} {{ virtual void last(); }}; void derived_{number}::last() {{}}"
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
    returned = "" if own_name.startswith("operator ") else result  # a conversion has none before its name
    return f"{declared} {returned} {function}{parameters}{qualifiers} {{ {enter} return zero<{result}>(); }}"


def idle_constructor(number, name, variants):
    """For a class whose bases or members can't be made without arguments: leaves the object as it is."""
    return " ".join(f'void idle_{number}_{i}() asm("{symbol}"); void idle_{number}_{i}() {{ enter_stand_in("{name}"); }}'
                    for i, symbol in enumerate(variants))


def compile_stand_ins(options, missing, defined):
    """Answers all that was missing: also what the stand-ins call in their turn."""
    source = options.output.with_suffix(".cpp")
    headers = [header for folder in options.headers for header in sorted(folder.rglob("*.h"))] if missing else []
    prologue = [f'#include "{header}"' for header in [*headers, pathlib.Path(__file__).with_name("stand_in.h")]]
    idle = set()
    while True:
        listed = sorted(missing)
        lines = [idle_constructor(i, name, missing[name]) if name in idle else definition(i, name)
                 for i, name in enumerate(listed)]
        source.write_text("\n".join(prologue + lines) + "\n")
        run = subprocess.run([*options.compiler, "-c", source, "-o", options.output], capture_output=True, text=True)
        if run.returncode:
            errors = map(int, re.findall(rf"^{re.escape(str(source))}:(\d+):\d+: error", run.stderr, re.MULTILINE))
            refused = {listed[line - len(prologue) - 1] for line in errors if line > len(prologue)} - idle
            if not refused or not all(map(CONSTRUCTOR.match, refused)):
                sys.exit("\n  ".join([run.stderr, "No stand-in can be made for:", *sorted(refused)]))
            idle |= refused
            continue
        more = names(options.nm, symbols(options.nm, [options.output])[1] - defined)
        if more.keys() <= missing.keys():
            return missing
        missing = missing | more


def make(options):
    defined, called = symbols(options.nm, options.callers)
    defined |= symbols(options.nm, options.libraries)[0] if options.libraries else set()
    missing = names(options.nm, called - defined)

    record = options.output.with_suffix(".json")
    if options.output.exists() and record.exists():
        last = json.loads(record.read_text())
        time = options.output.stat().st_mtime
        if (last["called"] == sorted(missing) and defined.isdisjoint(last["symbols"]) and (not missing or all(
                header.stat().st_mtime < time for folder in options.headers for header in folder.rglob("*.h")))):
            return
    options.output.parent.mkdir(parents=True, exist_ok=True)
    stand_ins = compile_stand_ins(options, missing, defined)
    record.write_text(json.dumps({
        "called": sorted(missing),
        "symbols": sorted(symbol for variants in stand_ins.values() for symbol in variants),
        "functions": sorted(name for name in stand_ins if not name.startswith("class "))}, indent=1))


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
    command.add_argument("--libraries", nargs="*", help="others that define functions of ours")
    command.add_argument("--compiler", nargs=argparse.REMAINDER, required=True, help="with its options; comes last")
    command = commands.add_parser("show", help="list the functions, their count last")
    command.set_defaults(run=show)
    command.add_argument("records", type=pathlib.Path, nargs="+")
    options = parser.parse_args()
    options.run(options)


if __name__ == "__main__":
    main()
