/*
 * Checks which rule refuses a password, with one person's name and phone as the identity, and
 * which texts pass as an email address.
 */
import { describe, expect, it } from 'vitest';
import { isValidEmail, validatePassword } from './password-rules';

const ama = { firstName: 'Ama Serwaa', lastName: 'Mensah', phone: '+233 24 123 4567' };

describe('validatePassword', () => {
  // Length is counted in UTF-8 bytes, and "é" takes two: "ééé1" has exactly 7, 36 of them have 72
  // and pass, and 37 have 74.
  it.each([
    ['', 'too_short'],
    ['abcdef', 'too_short'],
    ['ééé1', undefined],
    ['é'.repeat(36), undefined],
    ['é'.repeat(37), 'too_long'],
    ['PassWord123', 'common'],
    ['password1234', undefined],
    ['AmaSerwaa', 'matches_name'],
    ['ama serwaa mensah', 'matches_name'],
    ['mensahamaserwaa', undefined],
    ['024-123-4567', 'matches_phone'],
    ['241234567', 'matches_phone'],
    ['+233241234567', 'matches_phone'],
    ['0241234567x', undefined],
  ])('%s → %s', (password, code) => {
    expect(validatePassword(password, ama).code).toBe(code);
  });
});

it.each([
  [' Ama@Shop.com ', true],
  ['ama@shop', false],
  ['a@b@c.de', false],
  ['a b@c.de', false],
])('isValidEmail(%s) → %s', (text, valid) => {
  expect(isValidEmail(text)).toBe(valid);
});
