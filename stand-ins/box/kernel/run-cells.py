"""Runs one chat's cells, inside its sandbox.

Commands come over pipe 3 and answers leave by pipe 4, a line of JSON each: a cell reads and writes neither by accident.
What it prints goes to the standard output, and the mark behind it tells the server that it has read everything.
`commands` is open already: this text has come over it, and the source of `orvanta` is the next line.
"""

import ast
import json
import linecache
import os
import resource
import signal
import sys
import threading
import time
import traceback
import types
import warnings

MEMORY_BYTES = 2 * 1024**3
# Threads count, too.
MAX_PROCESSES = 32
ROWS_SHOWN = 10
COLUMNS_SHOWN = 20

answers = os.fdopen(4, 'w', encoding='utf-8')
own_process = os.getpid()
own_output = sys.stdout
asking = threading.Lock()


def tell(message):
    answers.write(json.dumps(message) + '\n')
    answers.flush()


def ask(question, **details):
    """Asks the server while a cell runs."""
    with asking:
        tell({'op': 'ask', 'question': {'about': question, **details}})
        answer = json.loads(commands.readline())
    if 'error' in answer:
        raise LookupError(answer['error'])
    return answer['value']


def show(value):
    """Prints the value of a cell's last line."""
    pandas = sys.modules.get('pandas')
    if value is None:
        return
    if pandas is None or not isinstance(value, pandas.DataFrame):
        print(repr(value))
        return
    # Where each row comes from is there to be used, not to be read.
    seen = value.drop(columns=[name for name in ('_src', '_address') if name in value.columns])
    print(f'{len(seen)} rows × {len(seen.columns)} columns')
    if seen.columns.empty:
        return
    types = [f'{name} {kind}' for name, kind in seen.dtypes.items()]
    more = f' and {len(types) - COLUMNS_SHOWN} more' if len(types) > COLUMNS_SHOWN else ''
    print('\nTypes: ' + ', '.join(types[:COLUMNS_SHOWN]) + more)
    if len(seen):
        print('\n' + seen.head(ROWS_SHOWN).to_string(max_cols=COLUMNS_SHOWN))
    if len(seen) > ROWS_SHOWN:
        with warnings.catch_warnings():
            warnings.simplefilter('ignore')
            print('\n' + seen.describe().to_string(max_cols=COLUMNS_SHOWN))


def run(code, name, scope):
    """The cell's status; whatever it raises is printed as Python prints it."""
    linecache.cache[name] = (len(code), None, code.splitlines(keepends=True), name)
    try:
        tree = ast.parse(code, name)
        last = tree.body.pop() if tree.body and isinstance(tree.body[-1], ast.Expr) else None
        exec(compile(tree, name, 'exec'), scope)
        if last:
            show(eval(compile(ast.Expression(last.value), name, 'eval'), scope))
        return 'ok'
    except SystemExit as end:
        if end.code in (None, 0):
            return 'ok'
        print(f'SystemExit: {end.code}')
        return 'error'
    except BaseException as error:
        # One that the cell has split off: only the first goes on behind the cell.
        if os.getpid() != own_process:
            os._exit(1)
        # The first lines would tell of this file.
        trace = error.__traceback__
        while trace and trace.tb_frame.f_code.co_filename != name:
            trace = trace.tb_next
        traceback.print_exception(type(error), error, trace, file=own_output)
        return 'oom' if isinstance(error, MemoryError) else 'error'


def end_left_timers():
    """A forgotten one would end a later cell, and all variables with it."""
    for timer in (signal.ITIMER_REAL, signal.ITIMER_VIRTUAL, signal.ITIMER_PROF):
        signal.setitimer(timer, 0)


def end_left_processes():
    """Nothing that a cell has started runs on behind it. Those that nobody has waited for would still count."""
    while True:
        try:
            os.kill(-1, signal.SIGKILL)
        except ProcessLookupError:
            return
        try:
            while os.waitpid(-1, os.WNOHANG)[0]:
                pass
        except ChildProcessError:
            pass
        time.sleep(0.001)


def used_seconds():
    used = os.times()
    return used.user + used.system + used.children_user + used.children_system


def serve():
    os.set_inheritable(3, False)
    os.set_inheritable(4, False)
    os.dup2(1, 2)
    own_output.reconfigure(line_buffering=True, errors='backslashreplace')
    resource.setrlimit(resource.RLIMIT_AS, (MEMORY_BYTES, MEMORY_BYTES))
    resource.setrlimit(resource.RLIMIT_NPROC, (MAX_PROCESSES, MAX_PROCESSES))
    resource.setrlimit(resource.RLIMIT_CORE, (0, 0))

    orvanta = types.ModuleType('orvanta')
    orvanta.ask = ask
    exec(compile(json.loads(commands.readline()), 'orvanta', 'exec'), orvanta.__dict__)
    notebook = types.ModuleType('__main__')
    notebook.orvanta = orvanta
    sys.modules.update(orvanta=orvanta, __main__=notebook)

    message = {'op': 'ready'}
    while True:
        # A thread of an earlier cell that asks something has to get its own answer, not the next cell.
        with asking:
            tell(message)
            line = commands.readline()
        if not line:
            return
        cell = json.loads(line)
        before = used_seconds()
        status = run(cell['code'], f"<cell {cell['seq']}>", notebook.__dict__)
        if os.getpid() != own_process:
            os._exit(0)
        end_left_timers()
        end_left_processes()
        sys.stdout = sys.stderr = own_output
        own_output.write(cell['mark'])
        own_output.flush()
        message = {'op': 'done', 'status': status, 'cpuMs': round((used_seconds() - before) * 1000)}


serve()
