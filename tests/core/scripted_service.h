/*
 * Plays the protection service for tests: ask() hands out prepared replies in order and appends
 * each request as JSON to one string.
 */
#pragma once

#include <deque>
#include <string>
#include <utility>

#include "protection_service/transport.h"

/// Answers from a list and writes down what it was asked.
class ScriptedService : public protection_service::Ipc {
 public:
  explicit ScriptedService(std::deque<Result<protection_service::Reply>> replies)
      : replies_(std::move(replies)) {}

  Result<protection_service::Reply> ask(const protection_service::Request& request) override {
    asked += json::write(request.to_json());
    // The request is already in asked here, even when no reply is left.
    if (replies_.empty()) return error::config("nothing left to answer");
    Result<protection_service::Reply> reply = std::move(replies_.front());
    replies_.pop_front();
    return reply;
  }
  Result<> approve_as_admin(const protection_service::Request&) override {
    // The first call returns what the test put in approval, later ones this error.
    return std::exchange(approval, error::config("asked twice"));
  }

  std::string asked;
  Result<> approval;

 private:
  std::deque<Result<protection_service::Reply>> replies_;
};
