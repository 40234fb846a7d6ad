"""The chat's files and documents, for its cells. `ask` reaches the server."""


def _ask(question, **details):
    return ask(question, **{name: value for name, value in details.items() if value is not None})


def _frame(rows, columns=None):
    """A DataFrame; without pandas, the rows as they are."""
    try:
        import pandas
    except ImportError:
        return rows
    return pandas.DataFrame(rows, columns=columns)


def _typed(kind, values):
    if kind == 'boolean':
        return [None if value is None else value == 'true' for value in values]
    if kind not in ('date', 'timestamp'):
        return values
    try:
        import pandas

        return pandas.to_datetime(values)
    except (ImportError, ValueError):
        # Also a day that is too far away for pandas.
        return values


def files():
    """The chat's tables, a row each: a workbook has one for every sheet."""
    columns = ['file_id', 'name', 'sheet', 'rows', 'columns', 'table', 'table_dataset']
    frame = _frame(_ask('files'), columns)
    if not isinstance(frame, list):
        # A file that can't be read has none.
        frame['rows'] = frame['rows'].astype('Int64')
    return frame


def read(file, sheet=None):
    """A table with typed columns: of a file by its name or id, or of a row of files()."""
    if not isinstance(file, str):
        file, sheet = file['file_id'], sheet or file['sheet']
    table = ask('table', file=file, sheet=sheet if isinstance(sheet, str) else None)
    columns = {column['name']: _typed(column['type'], column['cells']) for column in table['columns']}
    columns['_src'] = [f"{table['source']}/{row}" for row in range(1, table['rows'] + 1)]
    try:
        import pandas
    except ImportError:
        return [dict(zip(columns, row)) for row in zip(*columns.values())]
    return pandas.DataFrame(columns)


class _Text(str):
    """Shown as it reads when a cell ends with it."""

    def __repr__(self):
        return str(self)


class Document:
    """A text document of the chat."""

    def __init__(self, given):
        self.file_id = given['file_id']
        self.name = given['name']
        self._blocks = given['blocks']

    def __repr__(self):
        return f'<document {self.name!r}: {len(self._blocks)} blocks, {len(self._tables())} tables>'

    def _tables(self):
        return [block for block in self._blocks if block['kind'] == 'table']

    @property
    def text(self):
        lines = []
        for block in self._blocks:
            lines.append(block['text'])
            lines += ['\t'.join(row) for row in [block['columns'], *block['rows']]] if block['kind'] == 'table' else []
        return '\n'.join(line for line in lines if line)

    def blocks(self):
        return _frame([{name: block[name] for name in ('address', 'kind', 'text')} for block in self._blocks])

    def tables(self):
        return _frame(
            [
                {
                    'number': number,
                    'address': table['address'],
                    'caption': table['text'],
                    'rows': len(table['rows']),
                    'columns': ', '.join(table['columns']),
                }
                for number, table in enumerate(self._tables(), 1)
            ]
        )

    def table(self, number_or_address):
        """The cells are texts; tables are numbered from 1."""
        for number, table in enumerate(self._tables(), 1):
            if number_or_address in (number, table['address']):
                rows = [[*row, f"{table['address']}:r{place}"] for place, row in enumerate(table['rows'], 1)]
                return _frame(rows, [*table['columns'], '_address'])
        raise LookupError(f'{self.name!r} has no table {number_or_address!r}. tables() lists those that it has.')

    def read(self, address=None, budget=None):
        return _Text(_ask('part', file=self.file_id, address=address, budget=budget))

    def outline(self):
        return _Text(_ask('outline', file=self.file_id))


def documents():
    """The chat's text documents."""
    return _frame(_ask('documents'), ['file_id', 'name', 'state', 'bytes'])


def document(file):
    """A text document by its name or id, or a row of documents()."""
    return Document(_ask('document', file=file if isinstance(file, str) else file['file_id']))


class _Found:
    """Has been printed; this server doesn't tell each match by itself."""

    def __repr__(self):
        return ''

    def __getattr__(self, name):
        if name in ('total', 'matches'):
            raise NotImplementedError(f'{name} is not available on this server: read what orvanta.find() prints.')
        raise AttributeError(name)


def find(query, file=None, exact=False, budget=None, offset=None):
    """Searches one document or all of the chat's, with word forms."""
    print(_ask('words', query=query, file=file, exact=exact, budget=budget, offset=offset))
    return _Found()


def _missing(name, instead):
    def function(*_args, **_options):
        raise NotImplementedError(f'orvanta.{name} is not available on this server: {instead}')

    return function


sql = _missing('sql', 'use pandas on the tables of orvanta.read().')
group = _missing('group', 'use the groupby of pandas.')
dataset = _missing('dataset', 'read the attached files with orvanta.read().')
mapper = _missing('mapper', 'define the function in a cell of this chat.')
publish = _missing('publish', 'put the rows that the dashboard shows into the dashboard itself.')
