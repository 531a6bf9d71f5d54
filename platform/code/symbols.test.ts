/*
 * Parses one small program per language and compares the names found in it, in the order of the
 * text. All rows go through a single parsing thread, which the first call starts and the last hook
 * ends.
 */
import { afterAll, expect, test } from 'vitest'

import { languageOf, openParsing } from './symbols.ts'

const parsing = openParsing()
afterAll(() => parsing[Symbol.asyncDispose]())

// One dash stands for each level of depth, so "method M--" lies within two others. What a function
// or method holds is left out, as inner is in the first row, and so is a constant that holds no
// function, such as c = 2. In C++, struct P without a body only refers to a type and isn't listed.
test.each([
  ['a.ts', 'export abstract class A<T> {\n  #x = 1\n  run(): void {\n    function inner() {}\n  }\n}\nexport const b = () => 1, c = 2\ninterface I { m(): void }\ntype T = 1\nnamespace N { enum E { a } }', 'class A, method run-, function b, interface I, type T, module N, enum E-'],
  ['a.tsx', 'export default function Page() { return <b/> }', 'function Page'],
  ['a.js', 'class A { constructor() {} }\nfunction* g() {}', 'class A, method constructor-, function g'],
  ['a.py', '@d\nclass A:\n  def f(self) -> int:\n    pass\nasync def g(): pass', 'class A, function f-, function g'],
  ['a.go', 'package a\ntype S struct{}\nfunc (s *S) M() {}\nfunc F() {}', 'type S, method M, function F'],
  ['a.rs', 'struct S;\nimpl S { fn f() {} }\nmod m { trait T {} }', 'struct S, impl S, function f-, mod m, trait T-'],
  ['A.java', 'package a; class A { A() {} int f() { return 1; } enum E {} }', 'class A, constructor A-, method f-, enum E-'],
  ['a.cs', 'namespace N { record R(int A); class C { void M() {} } }', 'namespace N, record R-, class C-, method M--'],
  ['a.cpp', 'struct P;\nnamespace n { class C { int f(struct P* p) { return 0; } }; }\nstatic char *g(int a) { return 0; }\nvoid C::h() {}', 'namespace n, class C-, function f--, function g, function C::h'],
  ['a.php', '<?php\nnamespace N;\ntrait T { function f() {} }\nfunction g() {}', 'namespace N, trait T, method f-, function g'],
  ['a.rb', 'module M\n  class C\n    def f; end\n    def self.g; end\n  end\nend', 'module M, class C-, method f--, method g--'],
  ['a.sh', 'f() { echo; }\nfunction g { echo; }', 'function f, function g'],
])('of %s, the names are found', async (file, text, expected) => {
  const symbols = await parsing.call('outline', { text, language: languageOf(file) ?? '' })
  // Joining everything into one text makes a missing, surplus or misplaced name fail the row as
  // well.
  expect(symbols.map(({ kind, name, depth }) => `${kind} ${name}${'-'.repeat(depth)}`).join(', ')).toBe(expected)
})
